import type { Entry } from '../timesheet'

/** What is held of an appointment that is being placed: the whole, or one of its edges. */
export type HeldPart = 'item' | 'top' | 'bottom'

/** The appointment after its held part was moved by some seconds; with `stepMin` its times fall on the steps of a clock. */
export function movePart({ startDate, durationSec }: Entry, part: HeldPart, bySec: number, stepMin?: number) {
  const toStep = (seconds: number) => (stepMin ? Math.round(seconds / 60 / stepMin) * stepMin * 60 : seconds)
  const length = durationSec ?? 0
  const start = new Date(startDate!).getTime() / 1000
  // An edge stops at the other one.
  const by = { item: bySec, top: Math.min(bySec, length), bottom: Math.max(bySec, -length) }[part]
  const moved = {
    item: { start: start + by, length },
    top: { start: start + by, length: toStep(length - by) },
    bottom: { start, length: toStep(length + by) },
  }[part]
  return { startDate: new Date(toStep(moved.start) * 1000), durationSec: moved.length }
}
