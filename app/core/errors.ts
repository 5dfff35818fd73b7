import { error } from './messages'
import { errorReporter } from './errorReporter'

/** Failures that a person has seen: they need no report when nobody catches them. */
const shown = new WeakSet<object>()
export const wasShown = (failure: unknown) => typeof failure === 'object' && failure !== null && shown.has(failure)

/** Shows a failed request of the user's and returns; with retry it offers to try again. */
export function showError(failure: unknown, { retry, then }: { retry?: () => void, then?: () => void } = {}) {
  if (typeof failure === 'object' && failure) shown.add(failure)
  if (failure instanceof Error) errorReporter.errorMsg(`${failure.message} Stack: ${failure.stack}`)
  error({ res: failure, callback: then, onRetry: retry })
}

/** The same for callers whose own caller must know: shows it and raises it again. */
export function handleError(failure: unknown, callback?: () => void, onRetry?: () => void): never {
  showError(failure, { retry: onRetry, then: callback })
  throw failure
}

export const showErrorMsg = (msg: string) => error({ msg })
