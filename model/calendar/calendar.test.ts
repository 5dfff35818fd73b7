import { expect, test } from 'vitest'
import { getCentralGeoCoordinate, distanceMiles } from '../places/distance'
import { buildTimesheetList, filterWeek } from '../timesheet'
import { ganttMetrics, ganttRange, monthBands } from './gantt'
import { placeEntries, timelineMetrics } from './timeline'

const hour = 3600
const at = (text: string) => new Date(`2026-03-${text}`)
const span = (start: string, hours?: number) => ({ startDate: at(start), durationSec: hours === undefined ? undefined : hours * hour })

test('a day counts the part of an entry that lies in it, a running timer nothing', () => {
  const now = at('11T12:00')
  const totals = (...entries: object[]) => {
    const { itemsPerDate, workTotal } = buildTimesheetList(at('10T00:00'), at('13T00:00'), entries, now)
    return [...itemsPerDate.map(({ totalSec, workLogs }) => [totalSec / hour, workLogs.length]), workTotal.totalWeekSec / hour]
  }
  expect(totals(span('10T22:00', 4))).toEqual([[2, 1], [2, 1], [0, 0], 4])
  expect(totals(span('10T22:00', 28))).toEqual([[2, 1], [24, 1], [2, 1], 28])
  expect(totals(span('10T22:00', 2))).toEqual([[2, 1], [0, 0], [0, 0], 2])
  expect(totals(span('11T09:00'), span('11T10:00', 1))).toEqual([[0, 0], [1, 2], [0, 0], 1])
  expect(buildTimesheetList(at('10T00:00'), at('13T00:00'), [], now).itemsPerDate.map(({ today }) => today)).toEqual([false, true, false])
  expect(filterWeek([span('07T23:00', 2), span('07T23:00', 1), span('15T00:00', 1)], at('08T00:00'))).toHaveLength(1)
})

test('entries that overlap stand beside each other, those that touch share a lane', () => {
  const day = timelineMetrics({ startDate: at('10T00:00'), endDate: at('11T00:00'), pixelsPerHour: 42, pixelsMax: 1008 })
  expect([day.deltaHours, day.pixelsPerHour, day.dateTimeToPx(at('10T14:30'))]).toEqual([24, 42, 609])
  const lanes = (...entries: { startDate: Date }[]) => placeEntries(entries, day)
    .map(({ item, overlapIndex, overlapCount, startPx, lengthPx }) =>
      [entries.indexOf(item), overlapIndex, overlapCount, startPx / 42, lengthPx / 42])
  expect(lanes(span('10T09:00', 1), span('10T09:30', 1.5), span('10T10:00', 0.5)))
    .toEqual([[0, 0, 2, 9, 1], [2, 0, 2, 10, 0.5], [1, 1, 2, 9.5, 1.5]])
  expect(lanes(span('10T11:00', 1), span('10T09:00', 2.5)).map(([entry, lane]) => [entry, lane])).toEqual([[1, 0], [0, 1]])
  expect(lanes(span('10T09:00', 2), span('10T09:00', 1)).map(([entry, lane]) => [entry, lane])).toEqual([[1, 0], [0, 1]])
  // A click 7 minutes after nine means nine, one minute later a quarter past.
  expect([9 + 7 / 60, 9 + 8 / 60].map((hours) => day.pxToDateTime(hours * 42 + 0.01, at('10T00:00')))).toEqual([at('10T09:00'), at('10T09:15')])
  const long = timelineMetrics({ startDate: at('10T00:00'), endDate: at('20T00:00'), pixelsPerHour: 1, pixelsMax: 0 })
  expect(long.deltaHours).toBe(168)
})

test('a plan shows fifteen days at least, and three after the last end', () => {
  const now = at('20T10:00')
  const days = (...items: { startDate?: Date, endDate?: Date }[]) => {
    const range = ganttRange(items, now)
    return [range.startDate, ganttMetrics(range).totalPixels / 80]
  }
  expect(days()).toEqual([at('20T00:00'), 15])
  expect(days({ startDate: at('03T08:00'), endDate: at('05T17:00') }, {})).toEqual([at('03T00:00'), 15])
  expect(days({ startDate: at('01T08:00'), endDate: new Date('2026-04-10T09:00') })).toEqual([at('01T00:00'), 43])
  const range = ganttRange([{ startDate: at('22T08:00'), endDate: at('23T08:00') }], now)
  expect(monthBands(ganttMetrics(range).days).map(({ width, names }) => [width, names])).toEqual([[800, 3], [400, 2]])
})

test('distances and the middle hold across the date line', () => {
  const [boston, newYork] = [{ latitude: 42.3601, longitude: -71.0589 }, { latitude: 40.7128, longitude: -74.006 }]
  expect(distanceMiles(boston, newYork)).toBeCloseTo(190, 0)
  expect(distanceMiles(boston, boston)).toBe(0)
  expect(Math.abs(getCentralGeoCoordinate([{ latitude: 0, longitude: 170 }, { latitude: 0, longitude: -170 }])!.longitude)).toBeCloseTo(180)
})
