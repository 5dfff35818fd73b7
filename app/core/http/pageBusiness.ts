import { authPersistence, perUser } from '../device/authPersistence'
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

/** Like perUser, for lists and ids of records: the user has such a value for each of their businesses, also former ones. */
export const perBusiness = (key: string) => perUser(`${key}-${state.id ?? authPersistence.getUserProfile()?.workspace ?? ''}`)
