import type { Component } from 'vue'
import { on } from '../events'
import { errorReporter, markShown } from '../http/errorReporter'
import { isUnanswered } from '../http/response'
import { getMessageFromRes } from '../http/serverErrorText'
import { res } from '../texts/texts'
import { alert, confirm, readyForMessage } from './messages'

interface ErrorRequest {
  /** The failure. Its message is shown if `msg` is missing. */
  res?: unknown
  /** Can contain HTML: use escapeMarkup for names and other input. */
  msg?: string
  /** More content under the message. */
  dynamic?: Component
  onRetry?: () => void
  /** Called when the user closes the message without trying again. */
  onGiveUp?: () => void
}

declare module '../events' {
  interface Events { 'error': ErrorRequest }
}

type Failure = Omit<ErrorRequest, 'res'>
/** Failures that wait for readyForMessage(). They become one message, whose "Retry" repeats everything. */
const failures: Failure[] = []
/** The failures of the open message. If another failure replaces it, the new message also offers to repeat these. */
let unanswered: Failure[] = []

/** Shows why something failed. Nothing is shown for status 401, because `http` then asks the user to sign in. */
export function error({ res: failure, msg, ...actions }: ErrorRequest = {}) {
  if ((failure as { status?: number } | undefined)?.status === 401) return actions.onGiveUp?.()
  failures.push({ msg: msg ?? (failure ? getMessageFromRes(failure) : res('ERROR.CAPTION')), ...actions })
  readyForMessage().then(showFailures)
}
on('error', error)

async function showFailures() {
  if (!failures.length) return
  const shown = unanswered = [...unanswered.filter(({ onRetry }) => onRetry), ...failures.splice(0)]
  const retries = new Set(shown.flatMap(({ onRetry }) => onRetry ?? []))
  const message = { caption: res('ERROR.CAPTION'), msg: [...new Set(shown.map(({ msg }) => msg))].join('<br><br>'), isFailure: true }
  const isRetried = retries.size
    ? await confirm({ ...message, yesText: 'BD.RETRY', noText: 'QV.CANCEL', yes: () => { for (const retry of retries) retry() } })
    : await alert({ ...message, dynamic: shown.find(({ dynamic }) => dynamic)?.dynamic })
  if (unanswered === shown) unanswered = []
  for (const failure of shown) if (!unanswered.includes(failure) && !(isRetried && failure.onRetry)) failure.onGiveUp?.()
}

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
