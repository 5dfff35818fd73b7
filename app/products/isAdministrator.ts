import { authPersistence } from '../core/device/authPersistence'
import { settings } from '../core/settings'

/** The one account that decides what everybody sees. */
export const isAdministrator = () =>
  !!settings.administrator && authPersistence.getEmail()?.toLowerCase() === settings.administrator.toLowerCase()
