import { reactive } from 'vue'
import { TripType, type LocationEntry } from '../../model/mileages'
import { showError } from '../core/dialogs/errors'
import { announce } from '../core/announce'
import { res } from '../core/texts/texts'
import { tripService } from './tripService'

/** Marks a trip as business or personal. If the server refuses, the change is undone. */
export async function sortTrip(entry: LocationEntry, typeId: TripType) {
  const trip = reactive(entry)
  const before = trip.typeId
  if (typeId === before) return
  trip.typeId = typeId
  announce(res(typeId === TripType.Business ? 'MILEAGE.BUSINESS' : 'MILEAGE.PERSONAL'))
  try {
    await tripService.updateTrip(trip)
  } catch (failure) {
    trip.typeId = before
    showError(failure)
  }
}
