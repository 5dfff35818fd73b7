import { reactive } from 'vue'
import { firstOfTheYear, lastOfTheYear } from '../../model/dates/dates'
import { getAppId } from '../core/device/appId'
import { authPersistence } from '../core/device/authPersistence'

export interface TripFilter { deviceName: string, startDate: Date, endDate: Date }

const key = 'TripDevice'
/** The next filter begins with it. */
export const rememberDevice = (name: string) => authPersistence.setUserValue(key, name)

/** The trips that are shown at first: this year's, of the device that was chosen last. */
export const tripFilter = (): TripFilter => reactive({
  deviceName: authPersistence.getValue(key) || getAppId(), startDate: firstOfTheYear(new Date()), endDate: lastOfTheYear(new Date()),
})
