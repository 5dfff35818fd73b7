import { http } from '../core/http/http'

/** The caller's phone number, and the users to whom it may belong. */
interface CallerInfo {
  callerPhoneNumber?: string
  possibleUsers: { userId: number | string, displayName?: string, name?: string, email?: string, businessName?: string }[]
}

export const callService = {
  /** Returns a token for the voice service. */
  generateToken: (identity: string) => http.get<{ token: string }>('call/token', { identity }),
  getCallerInfo: () => http.get<CallerInfo>('call/callerinfo'),
}
