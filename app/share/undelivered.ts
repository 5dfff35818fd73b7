import { alert } from '../core/dialogs/messages'
import type { ApiResponse } from '../core/http/response'
import { getMessageFromRes } from '../core/http/serverErrorText'
import { escapeMarkup } from '../core/texts/markup'
import { res, type TextKey } from '../core/texts/texts'

/** Shows why a message wasn't sent: the explanation of the server, a missing connection, or otherwise `text`. */
export function showUndelivered(failure: unknown, text: TextKey) {
  const { status, data } = failure as ApiResponse
  // The user was signed out, and has already been asked to sign in.
  if (status === 401) return undefined
  const msg = data?.error ? escapeMarkup(data.error) : status === -1 ? getMessageFromRes(failure) : res(text)
  return alert({ caption: res('ERROR.CAPTION'), msg })
}
