import { authPersistence } from '../device/authPersistence'
import { broadcast } from '../events'
import { urlSimplified } from '../navigation/navigation'

/** Whether a user is here; everybody else is a guest. */
export const isSignedIn = () => !!authPersistence.getUserName()

declare module '../events' {
  interface Events {
    'show-log-in': SignInRequest | undefined
    'show-create-account': AccountRequest | undefined
  }
}

export interface SignInRequest {
  email?: string | null
  password?: string
  returnUrl?: string
  /** Ask the screens to reload instead of going anywhere. */
  refresh?: boolean
  error?: string
  /** Try to sign in without the dialog. */
  auto?: boolean
  userId?: string | null
  refreshToken?: string | null
  provider?: string | null
}

export interface AccountRequest {
  email?: string
  returnUrl?: string
  refresh?: boolean
  reload?: boolean
  fromInvite?: boolean
}

/** Acts at once for a signed-in user, else asks to sign in, or to create an account. */
export function validateLogin(action: () => void, options: SignInRequest & AccountRequest & { create?: boolean } = {}) {
  if (isSignedIn()) action()
  else if (options.create) broadcast('show-create-account', options)
  else broadcast('show-log-in', options)
}

/** For a guest who signs in to go on with what is on the screen. */
export const stayHere = () => ({ refresh: true, returnUrl: urlSimplified() })
