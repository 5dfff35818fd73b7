import type { LocationEntry } from '../../model/mileages'
import type { Position } from '../../model/places/distance'
import { http } from '../core/http/http'
import type { Page } from '../core/records/pagedList'

export interface TracePoint extends Position { dateTime: string }

/** Requests for the trips and places recorded by the user's devices. */
export const tripService = {
  getTrips: (query: object) => http.get<{ all: Page<LocationEntry> }>('location', query),
  /** Stores whether a trip was for the business. */
  updateTrip: (trip: LocationEntry) => http.put(`location/${trip.id}`, trip),
  getTraces: (traceId: number) => http.get<{ items: { points: TracePoint[] }[] }>(`locationtraces/${traceId}`),
  getDevices: (period: object) => http.get<{ items: { deviceName: string, hasTrips: boolean }[] }>('locationdevices', period),
}
