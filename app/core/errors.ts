import { error } from './messages'
import { errorReporter, markShown } from './errorReporter'

/** Shows a failed request of the user's and returns; with retry it offers to try again. */
export function showError(failure: unknown, { retry, then }: { retry?: () => void, then?: () => void } = {}) {
  markShown(failure)
  if (failure instanceof Error) errorReporter.errorMsg(`${failure.message} Stack: ${failure.stack}`)
  error({ res: failure, callback: then, onRetry: retry })
}

/** The same for callers whose own caller must know: shows it and raises it again. */
export function handleError(failure: unknown, callback?: () => void, onRetry?: () => void): never {
  showError(failure, { retry: onRetry, then: callback })
  throw failure
}

export const showErrorMsg = (msg: string) => error({ msg })
