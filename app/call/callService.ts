import { http } from '../core/http/http'

/** Who may be calling, as far as the voice service and the server know. */
interface CallerInfo {
  callerPhoneNumber?: string
  possibleUsers: { userId: number | string, displayName?: string, name?: string, email?: string, businessName?: string }[]
}

export const callService = {
  /** The access to the voice service. */
  generateToken: (identity: string) => http.get<{ token: string }>('call/token', { identity }),
  getCallerInfo: () => http.get<CallerInfo>('call/callerinfo'),
}
