import { dateOnly, diffDays, diffSec, roundTime, type DateLike } from '../dates/dates'
import type { Entry } from '../timesheet'
import { buildLanes, type LaneItem } from './lanes'

export interface TimelineOptions {
  startDate: Date
  /** The first day after the range. */
  endDate: Date
  pixelsPerHour: number
  /** Minimum size of the whole range, in pixels. */
  pixelsMax: number
  /** Dragged times snap to steps of so many minutes. */
  incrementMin?: number
}

/** Longest range, in hours. */
const longest = 24 * 7

/** Converts between times and pixels, for a time axis from top to bottom or from left to right. */
export function timelineMetrics({ startDate, endDate, pixelsPerHour: wished, pixelsMax, incrementMin = 15 }: TimelineOptions) {
  const startHour = startDate.getHours()
  // Counts 24 hours for each day, also when clocks change.
  const hoursUntil = (date: Date) => 24 * diffDays(date, startDate)
  const deltaHours = Math.min(Math.max(hoursUntil(endDate) - startHour, 1), longest)
  const totalHeight = Math.max(pixelsMax, wished * deltaHours)
  const pixelsPerHour = totalHeight / deltaHours

  const calcTop = (hour: number) => pixelsPerHour * (hour - startHour)
  return {
    dateOnly: dateOnly(startDate), startHour, endHour: startHour + deltaHours, deltaHours, totalHeight,
    pixelsPerHour, pixelsPerSeconds: pixelsPerHour / 3600, incrementMin,
    calcTop,
    /** Returns the distance from the lower edge to the end of an hour. */
    calcBottom: (hour: number) => totalHeight - (calcTop(hour) + pixelsPerHour),
    dateTimeToPx(time: DateLike) {
      const date = new Date(time)
      return calcTop(hoursUntil(date) + date.getHours() + date.getMinutes() / 60 + date.getSeconds() / 3600)
    },
    /** Returns the time at a distance from the start of a day, rounded to a quarter of an hour. */
    pxToDateTime(px: number, day: Date) {
      const hours = px / pixelsPerHour
      const whole = Math.floor(hours)
      return roundTime(new Date(
        day.getFullYear(), day.getMonth(), day.getDate(), Math.min(24, whole), Math.min(60, Math.floor((hours - whole) * 60))))
    },
  }
}
export type TimelineMetrics = ReturnType<typeof timelineMetrics>

/** Position and size of an entry. `overlapIndex` is its lane, `overlapCount` the number of lanes. */
export interface PlacedEntry<T> { item: T, startPx: number, lengthPx: number, overlapIndex: number, overlapCount: number }

/** Returns the duration that clocks show: an hour more or less when clocks change meanwhile, unless nothing would be left to see. */
function clockSec({ start, end }: LaneItem<Entry>) {
  const seconds = diffSec(end, start)
  const told = seconds + 60 * (start.getTimezoneOffset() - end.getTimezoneOffset())
  return told > 0 ? told : seconds
}

export function placeEntries<T extends Entry>(entries: T[], { dateTimeToPx, pixelsPerSeconds }: TimelineMetrics): PlacedEntry<T>[] {
  const lanes = buildLanes(entries)
  return lanes.flatMap((lane, overlapIndex) => lane.map((item) => ({
    item: item.entry, startPx: dateTimeToPx(item.start), lengthPx: clockSec(item) * pixelsPerSeconds,
    overlapIndex, overlapCount: lanes.length,
  })))
}
