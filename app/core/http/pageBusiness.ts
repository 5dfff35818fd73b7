import { authPersistence } from '../device/authPersistence'
import { pageState } from '../pageState'

/** None where the user forbids it. */
function storage() {
  try {
    return globalThis.sessionStorage
  } catch {
    return undefined
  }
}

/** A link to a member names the business that it is about. */
const named = () => new URLSearchParams(globalThis.location?.search).get('business')

const state = pageState(() => ({ id: Number(named() ?? storage()?.getItem('Business')) || null }))

/** The business in which this page works, whatever another tab or the phone switches to: every request names it, and a reload keeps it. */
export const pageBusiness = () => state.id

/** Without one, the page goes on in the business that is the account's current one. */
export function workIn(business?: number | null) {
  state.id = business ?? null
  if (business) storage()?.setItem('Business', String(business))
  else storage()?.removeItem('Business')
}

/** For what is remembered and names records: in another business it means nothing. getValue(hereAlone('TimesheetLastClientId')) */
export const hereAlone = (key: string) => `${key}-${state.id ?? authPersistence.getUserProfile()?.workspace ?? ''}`
