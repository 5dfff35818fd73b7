import { reactive } from 'vue'
import { firstOfTheYear, lastOfTheYear } from '../../model/dates/dates'
import { getAppId } from '../core/device/appId'
import { authPersistence, perUser } from '../core/device/authPersistence'

export interface TripFilter { deviceName: string, startDate: Date, endDate: Date }

const key = () => perUser('TripDevice')
/** Stores the chosen device for the next visit. */
export const rememberDevice = (name: string) => authPersistence.setValue(key(), name)

/** Returns the default filter: this year's trips of the device that was chosen last. */
export const tripFilter = (): TripFilter => reactive({
  deviceName: authPersistence.getValue(key()) || getAppId(), startDate: firstOfTheYear(new Date()), endDate: lastOfTheYear(new Date()),
})
