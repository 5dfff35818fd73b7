import { reportException } from '../http/errorReporter'
import { nextLayer } from './layers'
import { pageState } from '../pageState'

export interface WaitOptions {
  /** Shades the whole screen if the wait isn't short. */
  fullscreen?: boolean
  message?: string
  canClose?: boolean
  /** Seconds before shade, message and close button of this wait are applied. */
  minimumDelaySec?: number
}

const plain = { message: '', canClose: false, fullscreen: false }

/** The number of running waits, and what the overlay shows. */
export const waits = pageState(() => ({ running: 0, closedByUser: false, layer: nextLayer(), ...plain }))

let ready: (() => void)[] = []
let settingsTimer: ReturnType<typeof setTimeout> | undefined
let statusTimer: ReturnType<typeof setTimeout> | undefined

/** Sets the status that the server's PDF renderer reads: 0 while anything loads, 1 when all is done. Browsers keep it as text. */
function setPageStatus(status: 0 | 1) {
  if (typeof window !== 'undefined') window.status = String(status)
}

/** Starts a wait and returns the function that ends it. If start and end are in the same function, use underWait. */
export function waitStart(options: WaitOptions = {}) {
  clearTimeout(statusTimer)
  setPageStatus(0)
  waits.layer = nextLayer()
  waits.running++
  waits.closedByUser = false
  const settings = { message: options.message ?? '', canClose: !!options.canClose, fullscreen: options.fullscreen ?? true }
  if (options.minimumDelaySec) {
    clearTimeout(settingsTimer)
    settingsTimer = setTimeout(() => Object.assign(waits, settings), options.minimumDelaySec * 1000)
  } else {
    Object.assign(waits, settings)
  }
  let isRunning = true
  return () => {
    if (isRunning) stopWait()
    isRunning = false
  }
}

function stopWait() {
  waits.closedByUser = false
  waits.running--
  if (waits.running) return
  // A later wait with a delay must not show the message of this one.
  clearTimeout(settingsTimer)
  Object.assign(waits, plain)
  const actions = ready
  ready = []
  for (const action of actions) {
    try {
      action()
    } catch (failure) {
      reportException(failure) // The finished wait itself hasn't failed.
    }
  }
  clearTimeout(statusTimer)
  statusTimer = setTimeout(() => {
    if (!waits.running) setPageStatus(1)
  })
}

/** Hides the overlay when the user closes it. The waits continue, and the next start or end of a wait shows the overlay again. */
export const manualClose = () => { waits.closedByUser = true }

export const isWaiting = () => waits.running > 0 && !waits.closedByUser

/** Runs the action when no wait is running: at once, or when the last wait ends. */
export function onReady(action: () => void) {
  if (waits.running) ready.push(action)
  else action()
}

/** Shows a wait while `work` runs. The wait always ends, also after a failure. */
export async function underWait<T>(work: () => T | Promise<T>, options?: WaitOptions): Promise<T> {
  const stop = waitStart(options)
  try {
    return await work()
  } finally {
    stop()
  }
}
