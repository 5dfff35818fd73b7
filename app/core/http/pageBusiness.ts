import { authPersistence } from '../device/authPersistence'
import { pageState } from '../pageState'

/** Returns undefined if the browser's settings forbid storage. */
function storage() {
  try {
    return globalThis.sessionStorage
  } catch {
    return undefined
  }
}

/** Returns the business in the address (?business=5), as in links that members get by mail. */
const named = () => new URLSearchParams(globalThis.location?.search).get('business')

const state = pageState(() => ({ id: Number(named() ?? storage()?.getItem('Business')) || null }))

/** Returns the business of this browser tab, which is sent with every request. Other tabs and devices can be in another business. */
export const pageBusiness = () => state.id

/** Switches this browser tab to a business; without an argument, to the account's current one. */
export function switchBusiness(business?: number | null) {
  state.id = business ?? null
  if (business) storage()?.setItem('Business', String(business))
  else storage()?.removeItem('Business')
}

/** Returns a storage key for the current business only, for values with ids of records: getValue(perBusiness('TimesheetLastClientId')) */
export const perBusiness = (key: string) => `${key}-${state.id ?? authPersistence.getUserProfile()?.workspace ?? ''}`
