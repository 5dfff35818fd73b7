import { alert } from '../core/dialogs/messages'
import type { Answer } from '../core/http/answer'
import { getMessageFromRes } from '../core/http/serverErrorText'
import { escapeMarkup } from '../core/texts/markup'
import { res, type TextKey } from '../core/texts/texts'

/** Says why a message did not go out: in the server's words, else that there was no connection, else `text`. */
export function showUndelivered(failure: unknown, text: TextKey) {
  const { status, data } = failure as Answer
  // Whoever was signed out has been asked to sign in.
  if (status === 401) return undefined
  const msg = data?.error ? escapeMarkup(data.error) : status === -1 ? getMessageFromRes(failure) : res(text)
  return alert({ caption: res('ERROR.CAPTION'), msg })
}
