import { isUnanswered } from '../http/response'
import { errorReporter, markShown } from '../http/errorReporter'
import { error } from './messages'

interface ErrorOptions {
  retry?: () => void
  /** Called if the user doesn't try again. */
  giveUp?: () => void
}

/** Shows why a request failed. With `retry`, the user can try again. */
export function showError(failure: unknown, { retry, giveUp }: ErrorOptions = {}) {
  markShown(failure)
  if (failure instanceof Error) errorReporter.errorMsg(`${failure.message} Stack: ${failure.stack}`)
  // Status 403, a missing right: another attempt would fail too.
  error({ res: failure, onRetry: (failure as { status?: number } | undefined)?.status === 403 ? undefined : retry, onGiveUp: giveUp })
}

/** Like showError, for data that is read again in the background. Without a response nothing is shown, because the old data stays. */
export const unlessUnanswered: typeof showError = (failure, options) => { if (!isUnanswered(failure)) showError(failure, options) }

/** Like showError, but throws the failure again, for code whose callers must know about it. */
export function handleError(failure: unknown, options?: ErrorOptions): never {
  showError(failure, options)
  throw failure
}

export const showErrorMsg = (msg: string) => error({ msg })
