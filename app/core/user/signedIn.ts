import { authPersistence } from '../device/authPersistence'
import { broadcast } from '../events'
import { urlSimplified } from '../navigation/navigation'

/** Returns whether a user is signed in. All other visitors are guests. */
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
  /** After the sign-in, reload the data of the current screen instead of opening another one. */
  refresh?: boolean
  error?: string
  /** Says above the fields why the user has to sign in. */
  reason?: string
  /** Try to sign in without the dialog. */
  auto?: boolean
  provider?: string | null
}

export interface AccountRequest {
  email?: string
  returnUrl?: string
  refresh?: boolean
  reload?: boolean
  fromInvite?: boolean
}

/** Runs the action if a user is signed in. Otherwise opens the dialog to sign in or, with `create`, to create an account. */
export function validateLogin(action: () => void, options: SignInRequest & AccountRequest & { create?: boolean } = {}) {
  if (isSignedIn()) action()
  else if (options.create) broadcast('show-create-account', options)
  else broadcast('show-log-in', options)
}

/** Options for validateLogin: after the sign-in, the user stays on the current screen. */
export const stayOnScreen = () => ({ refresh: true, returnUrl: urlSimplified() })
