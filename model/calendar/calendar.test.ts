import { expect, test, vi } from 'vitest'
import type { AgendaItem } from '../agenda'
import { addDays, addSeconds, diffSec } from '../dates/dates'
import { getCentralGeoCoordinate, distanceMiles } from '../places/distance'
import { buildTimesheetList, filterWeek } from '../timesheet'
import { ganttMetrics, ganttRange, monthBands } from './gantt'
import { weekBars, weeksInSight } from './month'
import { movePart, type HeldPart } from './placing'
import { buildRoutes } from './routes'
import { placeEntries, timelineMetrics } from './timeline'

// A time zone in which clocks change on 8 March and 1 November 2026.
vi.stubEnv('TZ', 'America/New_York')

const hour = 3600
const at = (text: string) => new Date(`2026-03-${text}`)
const span = (start: string, hours?: number) => ({ startDate: at(start), durationSec: hours === undefined ? undefined : hours * hour })

test('a day only counts its part of an entry, and a running timer counts as 0', () => {
  const now = at('11T12:00')
  const totals = (...entries: object[]) =>
    buildTimesheetList(at('10T00:00'), at('13T00:00'), entries, now).map(({ totalSec, workLogs }) => [totalSec / hour, workLogs.length])
  expect(totals(span('10T22:00', 4))).toEqual([[2, 1], [2, 1], [0, 0]])
  expect(totals(span('10T22:00', 28))).toEqual([[2, 1], [24, 1], [2, 1]])
  expect(totals(span('10T22:00', 2))).toEqual([[2, 1], [0, 0], [0, 0]])
  expect(totals(span('11T09:00'), span('11T10:00', 1))).toEqual([[0, 0], [1, 2], [0, 0]])
  expect(buildTimesheetList(at('10T00:00'), at('13T00:00'), [], now).map(({ today }) => today)).toEqual([false, true, false])
  expect(filterWeek([span('07T23:00', 2), span('07T23:00', 1), span('15T00:00', 1)], at('08T00:00'))).toHaveLength(1)
})

test('overlapping entries are in different lanes, and entries that only touch share a lane', () => {
  const day = timelineMetrics({ startDate: at('10T00:00'), endDate: at('11T00:00'), pixelsPerHour: 42, pixelsMax: 1008 })
  expect([day.deltaHours, day.pixelsPerHour, day.dateTimeToPx(at('10T14:30'))]).toEqual([24, 42, 609])
  const lanes = (...entries: { startDate: Date }[]) => placeEntries(entries, day)
    .map(({ item, overlapIndex, overlapCount, startPx, lengthPx }) =>
      [entries.indexOf(item), overlapIndex, overlapCount, startPx / 42, lengthPx / 42])
  expect(lanes(span('10T09:00', 1), span('10T09:30', 1.5), span('10T10:00', 0.5)))
    .toEqual([[0, 0, 2, 9, 1], [2, 0, 2, 10, 0.5], [1, 1, 2, 9.5, 1.5]])
  expect(lanes(span('10T11:00', 1), span('10T09:00', 2.5)).map(([entry, lane]) => [entry, lane])).toEqual([[1, 0], [0, 1]])
  expect(lanes(span('10T09:00', 2), span('10T09:00', 1)).map(([entry, lane]) => [entry, lane])).toEqual([[1, 0], [0, 1]])
  // A click 7 minutes after nine selects nine o'clock, a click one minute later a quarter past nine.
  expect([9 + 7 / 60, 9 + 8 / 60].map((hours) => day.pxToDateTime(hours * 42 + 0.01, at('10T00:00')))).toEqual([at('10T09:00'), at('10T09:15')])
  const long = timelineMetrics({ startDate: at('10T00:00'), endDate: at('20T00:00'), pixelsPerHour: 1, pixelsMax: 0 })
  expect(long.deltaHours).toBe(168)
})

test.each(['2026-03-08', '2026-11-01'])('on %s, when clocks change, positions in the calendar still match the hours beside them', (date) => {
  const day = new Date(`${date}T00:00`)
  const metrics = timelineMetrics({ startDate: day, endDate: addDays(day, 1), pixelsPerHour: 42, pixelsMax: 1008 })
  const [evening, morning, afternoon] = [-2, 5, 14].map((hours) => new Date(day.getFullYear(), day.getMonth(), day.getDate(), hours))
  expect([metrics.dateTimeToPx(afternoon) / 42, metrics.pxToDateTime(14 * 42, day)]).toEqual([14, afternoon])
  const [night] = placeEntries([{ startDate: evening, durationSec: diffSec(morning, evening) }], metrics)
  expect([night.startPx / 42, (night.startPx + night.lengthPx) / 42]).toEqual([-2, 5])
})

test('in a time zone where clocks change at midnight, weeks and days begin with the first hour that there is', () => {
  vi.stubEnv('TZ', 'America/Santiago')
  // On Sunday, September 6, the day begins at 1:00.
  const { weeks } = weeksInSight(new Date(2026, 8, 6), 0, 100, 450)
  const night = { startDate: new Date(2026, 8, 6, 20), durationSec: 8 * hour }
  const days = buildTimesheetList(weeks[1], weeks[2], [night], weeks[1])
  expect([weeks[2], ...days.map(({ totalSec }) => totalSec / hour)]).toEqual([new Date(2026, 8, 13), 4, 4, 0, 0, 0, 0, 0])
  vi.stubEnv('TZ', 'America/New_York')
})

test.each<[HeldPart, number, string, number]>([
  ['item', 20, '10:30', 60], ['item', -60, '08:30', 60],
  ['bottom', 21, '10:00', 90], ['bottom', 15, '10:00', 75], ['bottom', -60, '10:00', 0],
  ['top', 50, '11:00', 0], ['top', -21, '09:30', 90],
])('an appointment from 10 to 11 whose %s is moved by %i px begins at %s and lasts %i minutes', (part, px, start, minutes) => {
  expect(movePart(span('10T10:00', 1), part, px / 42 * hour, 15)).toEqual({ startDate: at(`10T${start}`), durationSec: minutes * 60 })
})

test('the month scrolls without end, and an entry is one bar of whole days', () => {
  const sight = (shift: number) => {
    const { weeks, top } = weeksInSight(at('08T00:00'), shift, 100, 450)
    return [weeks[0], weeks.length, top]
  }
  expect(sight(0)).toEqual([at('01T00:00'), 7, -100])
  expect(sight(-130)).toEqual([at('15T00:00'), 7, -30])
  expect(sight(30)).toEqual([at('01T00:00'), 7, -70])
  // Clocks change on the 8th: appointments on this day and the next still don't overlap, so they share a lane.
  const bars = (...items: object[]) => weekBars(items, at('08T00:00')).map(({ day, days, lane, lanes }) => [day, days, lane, lanes])
  expect(bars(span('08T08:00', 1), span('09T08:00', 1))).toEqual([[0, 1, 0, 1], [1, 1, 0, 1]])
  expect(bars(span('09T22:00', 4), span('10T08:00', 60))).toEqual([[1, 1, 0, 1], [2, 3, 0, 1]])
  // A job until the morning of the third day is shown on that day, too.
  expect(bars(span('10T15:00', 43), span('10T08:00', 48), span('10T15:00', 33))).toEqual([[2, 2, 0, 3], [2, 2, 1, 3], [2, 3, 2, 3]])
  expect(bars(span('06T08:00', 72), span('07T22:00', 4), span('14T08:00', 48), span('09T08:00'))).toEqual([[0, 1, 0, 1], [1, 1, 0, 1], [6, 1, 0, 1]])
})

test('a route connects the places of a day in order, and is interrupted by unknown places', () => {
  const stop = (start: string, latitude: number | null, userId = 1) =>
    ({ ...span(start, 1), endDate: addSeconds(at(start), hour), latitude, longitude: -75, userId })
  const legs = (...stops: (ReturnType<typeof stop> & Partial<AgendaItem>)[]) => buildRoutes(stops, [{ userId: 1 }, { userId: 2 }])
    .map(({ legs }) => legs.map(({ gapSec, miles }) => [gapSec! / hour, Math.round(miles)]))
  expect(legs(stop('10T11:30', 46), stop('10T09:00', 45), stop('10T12:00', 46))).toEqual([[[1.5, 69], [0, 0]], []])
  expect(legs(stop('10T09:00', 45), stop('10T10:00', null), stop('10T11:00', 46))).toEqual([[], []])
  expect(legs(stop('10T09:00', 45), stop('10T10:00', 46, 2), stop('10T11:00', 47))).toEqual([[[1, 138]], []])
  // Both members of the team drive there, each from their own last stop.
  const shared = { ...stop('10T11:00', 47), assigneeGroupId: 5, assignees: [1, 2] }
  expect(legs(stop('10T09:00', 45), stop('10T09:30', 46, 2), shared)).toEqual([[[1, 138]], [[0.5, 69]]])
})

test('a plan shows at least fifteen days, and three days after the last end', () => {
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

test('distances and the middle of places are right across the date line', () => {
  const [boston, newYork] = [{ latitude: 42.3601, longitude: -71.0589 }, { latitude: 40.7128, longitude: -74.006 }]
  expect(distanceMiles(boston, newYork)).toBeCloseTo(190, 0)
  expect(distanceMiles(boston, boston)).toBe(0)
  expect(Math.abs(getCentralGeoCoordinate([{ latitude: 0, longitude: 170 }, { latitude: 0, longitude: -170 }])!.longitude)).toBeCloseTo(180)
})
