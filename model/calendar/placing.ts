import type { Entry } from '../timesheet'

/** The part of an appointment that the user drags: the whole appointment, or its upper or lower edge. */
export type HeldPart = 'item' | 'top' | 'bottom'

/** Moves the dragged part by some seconds. With `stepMin`, times are rounded to steps of so many minutes. */
export function movePart({ startDate, durationSec }: Entry, part: HeldPart, bySec: number, stepMin?: number) {
  const toStep = (seconds: number) => (stepMin ? Math.round(seconds / 60 / stepMin) * stepMin * 60 : seconds)
  const length = durationSec ?? 0
  const start = new Date(startDate!).getTime() / 1000
  // An edge can't be dragged past the other one.
  const by = { item: bySec, top: Math.min(bySec, length), bottom: Math.max(bySec, -length) }[part]
  const moved = {
    item: { start: start + by, length },
    top: { start: start + by, length: toStep(length - by) },
    bottom: { start, length: toStep(length + by) },
  }[part]
  return { startDate: new Date(toStep(moved.start) * 1000), durationSec: moved.length }
}
