import { expect, test, vi } from 'vitest'
import { dayInWords, elapsed, formatAMPM, formatDate, getMonthLabelLong, secondsToString, smartDate, type SmartDateMode } from './dateText'
import * as dates from './dates'
import { momentAt } from './moments'

// A zone with daylight-saving time: it begins on 10 March and ends on 3 November 2024.
vi.stubEnv('TZ', 'America/New_York')

const at = (text: string) => new Date(`2024-${text}`)
const wednesday = at('01-10T15:00')

test.each([
  ['a day', dates.addDays(at('01-31T08:00'), 1), at('02-01T08:00')],
  ['a day across daylight-saving time', dates.addDays(at('03-09T08:00'), 1), at('03-10T08:00')],
  ['an hour across its end', dates.addSeconds(at('11-03T00:30'), 7200), at('11-03T01:30-05:00')],
  ['first of the week', dates.firstOfTheWeek(wednesday), at('01-07T15:00')],
  ['last of the week', dates.lastOfTheWeek(wednesday), at('01-14T15:00')],
  ['first of the month, with an offset', dates.firstOfTheMonth(at('12-15T10:00'), 1), new Date(2025, 0, 1)],
  ['end of the month', dates.endOfTheMonth(at('02-10T10:00')), at('02-29T00:00')],
  ['first of the quarter', dates.firstOfTheQuarter(at('12-31T10:00')), at('10-01T00:00')],
  ['last of the quarter', dates.lastOfTheQuarter(at('02-15T10:00')), at('03-31T00:00')],
  ['last of the year', dates.lastOfTheYear(at('02-15T10:00')), at('12-31T00:00')],
  ['rounded, halves up', dates.roundTime(at('01-10T10:07:30')), at('01-10T10:15')],
  ['rounded into the next hour', dates.roundTime(at('01-10T10:52:31')), at('01-10T11:00')],
  ['cut', dates.floorTime(at('01-10T10:07:30')), at('01-10T10:00')],
  ['due', dates.computeDueDate({ issueDate: at('03-01T12:00') }, { dueDays: '30' }, wednesday), at('03-31T12:00')],
  ['due, not issued yet', dates.computeDueDate({}, {}, wednesday), wednesday],
  ['due without terms', dates.computeDueDate({ issueDate: wednesday }, null, wednesday), undefined],
])('%s', (_, found, expected) => expect(found).toEqual(expected))

test('weeks, days and equal months follow the calendar', () => {
  expect(dates.getWeek(wednesday)).toEqual({ first: at('01-07T00:00'), last: at('01-14T00:00') })
  expect(dates.diffDays(at('01-11T00:01'), at('01-10T23:59'))).toBe(1)
  expect(dates.diffDays(at('03-11T00:00'), at('03-09T00:00'))).toBe(2)
  expect(dates.timeSpanSeconds(at('01-10T10:00:00.000'), at('01-10T10:00:01.200'))).toBe(2)
  expect(dates.timeSpanSeconds(at('01-10T11:00'), at('01-10T10:00'))).toBe(0)
  const [nine, ten, eleven] = [at('01-10T09:00'), at('01-10T10:00'), at('01-10T11:00')]
  expect([dates.intersect(nine, ten, ten, eleven), dates.intersect(nine, eleven, ten, eleven)]).toEqual([false, true])
})

test.each([
  [0, '0h'], [59, '0h'], [60, '0h01'], [300, '0h05'], [3600, '1h'], [5400, '1h30'], [86_400, '1d'], [90_000, '1d 01h'],
])('%d seconds are %s', (seconds, text) => expect(secondsToString(seconds)).toBe(text))
test('hours are counted beyond 24 on request', () => expect(secondsToString(90_000, true)).toBe('25h'))

test('months and weekdays have names in the user\'s language; in French and Spanish the day comes before the month', () => {
  const date = at('08-05T00:05')
  expect(formatDate(date, 'MMM dd, yyyy h:mm a', 'en')).toBe('Aug 05, 2024 12:05 AM')
  expect(['MMM dd, yyyy h:mm a', 'EEE, MMM d'].flatMap((pattern) => ['fr', 'es'].map((language) => formatDate(date.toISOString(), pattern, language))))
    .toEqual(['5 août 2024 12:05 AM', '5 ago 2024 12:05 AM', 'lun. 5 août', 'lun, 5 ago'])
  expect(['en', 'fr', 'es'].map((language) => dayInWords(date, language))).toEqual(['Monday, August 5', 'lundi 5 août', 'lunes, 5 de agosto'])
  expect([1, 11].map((day) => dayInWords(new Date(2027, 0, day), 'fr'))).toEqual(['vendredi 1er janvier', 'lundi 11 janvier'])
  expect(formatDate(date, 'yyyy-MM-dd HH:mm', 'es')).toBe('2024-08-05 00:05')
  expect([formatDate('soon', 'yyyy', 'en'), formatDate(null, 'yyyy', 'en')]).toEqual(['', ''])
  expect(['en', 'fr', 'es', 'de'].map((language) => getMonthLabelLong(7, language))).toEqual(['August', 'août', 'Agosto', 'August'])
  expect([formatAMPM(at('01-10T00:05')), formatAMPM(at('01-10T13:30'))]).toEqual(['12:05 am', '1:30 pm'])
})

test.each<[string, SmartDateMode | undefined, string]>([
  ['2024-01-10T09:05', undefined, 'Today'],
  ['2024-01-10T09:05', 'time', '9:05 AM'],
  ['2024-01-13T09:00', 'time', 'Sat'],
  ['2024-01-18T09:00', undefined, 'Jan 18'],
  ['2024-01-09T09:00', undefined, 'Jan 9'],
  ['2023-12-31T09:00', 'time', 'Dec 31, 2023'],
  ['2024-01-10T09:05', 'fulldatetime', 'Jan 10, 2024 9:05 AM'],
  ['2024-01-10T09:05', 'month-year', 'January 2024'],
  ['', undefined, ''],
])('on 10 January, %s (%s) is shown as %s', (date, mode, text) => {
  expect(smartDate(date, mode, { now: wednesday, today: 'Today', language: 'en' })).toBe(text)
})

test.each([
  [1.5, 2, 'MIN'], [59.6, 60, 'MIN'], [60, 1, 'HOUR'], [23.8 * 60, 24, 'HOUR'], [29 * 1440, 4, 'WEEK'], [30 * 1440, 1, 'MONTH'],
])('%d minutes ago is %d of the unit %s', (minutes, count, unit) => {
  expect(elapsed(dates.addMS(wednesday, -minutes * 60_000), wednesday)).toEqual({ count, unit })
})
test('a clock time in another zone is found, also on the day when its clocks change', () => {
  const clock = new Date(2026, 2, 8)
  expect(['America/New_York', 'Asia/Tokyo', null].map((zone) => dates.clockDate(momentAt(clock, zone), zone))).toEqual([clock, clock, clock])
  expect(momentAt(clock, 'America/New_York').toISOString()).toBe('2026-03-08T05:00:00.000Z')
  // In Chile, this day begins at 1:00.
  expect(momentAt(new Date(2026, 8, 6), 'America/Santiago').toISOString()).toBe('2026-09-06T04:00:00.000Z')
})
test('the time of the device is used if a time zone is unknown', () => expect(dates.clockDate(wednesday, 'Etc/Unknown')).toEqual(wednesday))
test('a time in the future has no age', () => expect(elapsed(dates.addMS(wednesday, 1), wednesday)).toBeUndefined())
