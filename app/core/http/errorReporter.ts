import type { App } from 'vue'
import { version } from '../../../model/version'
import type { ApiResponse } from './response'
import { pageState } from '../pageState'

interface ErrorReport {
  /** Undefined for errors. */
  level?: 'WARN' | 'INFO'
  ver: string
  msg: string
  url?: string
  line?: number
}

const state = pageState(() => ({ sent: 0 }))

/** The maximum number of reports from one page, so that repeated failures don't flood the server. */
const limit = 25

/** Sends a report, without waiting for the response. Uses `fetch` instead of `http`, so that failures of `http` can be reported. */
function sendError(report: Omit<ErrorReport, 'ver'>) {
  if (typeof window === 'undefined' || state.sent >= limit) return
  state.sent++
  fetch('/vostrand/api/errorreporting', {
    method: 'POST',
    headers: { 'Content-Type': 'application/json' },
    body: JSON.stringify({ level: report.level, ver: version, ...report }),
  }).catch(() => {})
}

const send = (level?: 'WARN' | 'INFO') => (msg: string) => {
  sendError({ level, msg })
  console.log(`${level === 'WARN' ? 'Warning' : level ? 'Info' : 'Error'} reporting: `, msg)
}

/** Reports failures to the server that the user doesn't see. Messages must not contain passwords or tokens. */
export const errorReporter = { errorMsg: send(), warnMsg: send('WARN'), infoMsg: send('INFO') }

/** Removes query and hash, which can contain secrets. */
export const withoutQuery = (address = '') => address.split(/[?#]/)[0]

const shown = new WeakSet<object>()

/** Marks a failure as shown to the user, so that it isn't reported if nothing catches it. */
export function markShown(failure: unknown) {
  if (typeof failure === 'object' && failure) shown.add(failure)
}
const wasShown = (failure: unknown) => shown.has(failure as object)

function describe(failure: unknown) {
  const { message, stack, status, config } = (failure ?? {}) as Partial<Error & ApiResponse>
  if (message) return `${message} Stack: ${stack}`
  return config ? `Status: ${status} Url: ${withoutQuery(config.url)}` : String(failure)
}

/** Reports an exception that nothing caught. */
export function reportException(failure: unknown) {
  if (wasShown(failure)) return
  console.error(failure)
  if (typeof window === 'undefined') return
  const prefix = `BD (${navigator.platform} - ${navigator.userAgent}): `
  const text = describe(failure)
  if (!text.startsWith(prefix)) sendError({ msg: prefix + text, url: withoutQuery(location.href), line: -1 })
}

/** Reports all errors that the application doesn't catch. */
export function watchErrors(app: App) {
  app.config.errorHandler = reportException
  window.addEventListener('error', ({ message, filename, lineno }) => sendError({ msg: message, url: withoutQuery(filename), line: lineno }))
  window.addEventListener('unhandledrejection', (event) => {
    if (wasShown(event.reason)) event.preventDefault()
    else reportException(event.reason)
  })
}
