import { isUnanswered } from '../http/answer'
import { errorReporter, markShown } from '../http/errorReporter'
import { error } from './messages'

interface ErrorOptions {
  retry?: () => void
  /** The user does not try again. */
  giveUp?: () => void
}

/** Shows a failed request of the user's and returns; with retry it offers to try again. */
export function showError(failure: unknown, { retry, giveUp }: ErrorOptions = {}) {
  markShown(failure)
  if (failure instanceof Error) errorReporter.errorMsg(`${failure.message} Stack: ${failure.stack}`)
  // Who lacks the right lacks it the next time too.
  error({ res: failure, onRetry: (failure as { status?: number } | undefined)?.status === 403 ? undefined : retry, onGiveUp: giveUp })
}

/** The same for what is only read anew: without an answer what was read before stays, and nobody is disturbed who asked for nothing. */
export const unlessUnanswered: typeof showError = (failure, options) => { if (!isUnanswered(failure)) showError(failure, options) }

/** The same for callers whose own caller must know: shows it and raises it again. */
export function handleError(failure: unknown, options?: ErrorOptions): never {
  showError(failure, options)
  throw failure
}

export const showErrorMsg = (msg: string) => error({ msg })
