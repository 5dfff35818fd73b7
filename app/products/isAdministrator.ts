import { authPersistence } from '../core/device/authPersistence'
import { settings } from '../core/settings'

/** Returns whether the user has the one account that may publish items for everybody. */
export const isAdministrator = () =>
  !!settings.administrator && authPersistence.getEmail()?.toLowerCase() === settings.administrator.toLowerCase()
