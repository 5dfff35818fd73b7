import { reactive } from 'vue'
import { firstOfTheYear, lastOfTheYear } from '../../model/dates/dates'
import { getAppId } from '../core/device/appId'

export interface TripFilter { deviceName: string, startDate: Date, endDate: Date }

/** The trips that are shown at first: of this device, this year. */
export const tripFilter = (): TripFilter =>
  reactive({ deviceName: getAppId(), startDate: firstOfTheYear(new Date()), endDate: lastOfTheYear(new Date()) })
