import { capital } from '../capital'
import { addDays, areSameDatesOnly, isValid, type DateLike } from './dates'

const patterns = {
  date: 'MMM dd',
  time: 'h:mm a',
  datetime: 'MMM dd, yyyy h:mm a',
  fulldatetime: 'MMM dd, yyyy h:mm a',
  fulldate: 'MMM dd, yyyy',
  month: 'MMM yyyy',
  weekdaymonth: 'EEE, MMM d',
}
/** How much of a date to show. */
export type DateKind = keyof typeof patterns

export const buildFormat = (kind?: DateKind) => patterns[kind ?? 'fulldate']

const locales: Record<string, string> = { fr: 'fr-CA', es: 'es-MX' }
export const localeOf = (language: string) => locales[language] ?? 'en-US'
const shapes = {
  MMMM: { month: 'long' }, MMM: { month: 'short' }, EEEE: { weekday: 'long' }, EEE: { weekday: 'short' },
  day: { weekday: 'long', month: 'long', day: 'numeric' }, dayOfYear: { weekday: 'long', month: 'long', day: 'numeric', year: 'numeric' },
} satisfies Record<string, Intl.DateTimeFormatOptions>
const writers = new Map<string, Intl.DateTimeFormat>()

function inLocale(shape: keyof typeof shapes, date: Date, language: string) {
  const key = `${language} ${shape}`
  if (!writers.has(key)) writers.set(key, new Intl.DateTimeFormat(localeOf(language), shapes[shape]))
  return writers.get(key)!.format(date)
}

/** Formats a day with its weekday, in the order of the language: Friday, March 13 or vendredi 13 mars. */
export const dayInWords = (day: Date, language: string, { year = false } = {}) =>
  withOrdinal(inLocale(year ? 'dayOfYear' : 'day', day, language), language)

/** Writes the first of a month as French does: vendredi 1er janvier. */
export const withOrdinal = (text: string, language: string) => (language === 'fr' ? text.replace(/(^| )1 /, '$11er ') : text)

/** Returns the full name of a month for titles; 0 is January. */
export function getMonthLabelLong(month: number, language: string) {
  const name = inLocale('MMMM', new Date(2000, month, 1), language)
  return language === 'es' ? capital(name) : name
}

const two = (value: number) => String(value).padStart(2, '0')
const letters: Record<string, (date: Date, language: string) => string | number> = {
  yyyy: (date) => date.getFullYear(),
  MMMM: (date, language) => getMonthLabelLong(date.getMonth(), language),
  MMM: (date, language) => inLocale('MMM', date, language),
  MM: (date) => two(date.getMonth() + 1),
  EEEE: (date, language) => inLocale('EEEE', date, language),
  EEE: (date, language) => inLocale('EEE', date, language),
  dd: (date) => two(date.getDate()),
  d: (date) => date.getDate(),
  HH: (date) => two(date.getHours()),
  H: (date) => date.getHours(),
  h: (date) => date.getHours() % 12 || 12,
  mm: (date) => two(date.getMinutes()),
  a: (date) => (date.getHours() < 12 ? 'AM' : 'PM'),
}
const anyLetters = new RegExp(Object.keys(letters).join('|'), 'g')

/** Puts the day before the month for French and Spanish: MMM dd, yyyy gives 5 août 2024. */
function inOrder(pattern: string, language: string) {
  const dayFirst = pattern.replace(/(MMMM?) dd?,?/, 'd $1')
  return { fr: dayFirst.replace('E, ', 'E '), es: dayFirst }[language] ?? pattern
}

/** Formats a date by a pattern such as "EEEE, MMMM d", in the order of the language. An invalid date gives an empty text. */
export function formatDate(date: DateLike | null | undefined, pattern: string, language: string) {
  const value = new Date(date || NaN)
  if (!isValid(value)) return ''
  return withOrdinal(inOrder(pattern, language).replace(anyLetters, (found) => String(letters[found](value, language))), language)
}

/** Formats a time of day: 9:05 am */
export const formatAMPM = (date: Date) => formatDate(date, 'h:mm a', 'en').toLowerCase()

export type SmartDateMode = 'time' | 'month' | 'month-year' | 'fulldate' | 'fulldatetime'

interface Reader { now: Date, language: string, today: string }

/** Formats a date for lists: the nearer, the shorter. `today` is the user's word for today. */
export function smartDate(date: DateLike | null | undefined, mode: SmartDateMode | undefined, { now, language, today }: Reader) {
  const value = new Date(date || NaN)
  const write = (pattern: string) => formatDate(value, pattern, language)
  if (mode === 'month') return write('MMMM')
  if (mode === 'month-year') return write('MMMM yyyy')
  if (mode === 'fulldate' || mode === 'fulldatetime' || value.getFullYear() !== now.getFullYear()) {
    return write(buildFormat(mode === 'fulldatetime' ? mode : 'fulldate'))
  }
  if (areSameDatesOnly(value, now)) return mode === 'time' ? write(buildFormat('time')) : today
  return write(value > now && value < addDays(now, 7) ? 'EEE' : 'MMM d')
}

/** Formats a duration: 1h30 or 0h05, and from a day on 1d 01h, or 25h with `noDays`. */
export function secondsToString(seconds: number, noDays = false) {
  const hours = Math.floor(seconds / 3600)
  if (hours >= 24 && !noDays) return `${Math.floor(hours / 24)}d${hours % 24 ? ` ${two(hours % 24)}h` : ''}`
  const minutes = Math.floor(seconds % 3600 / 60)
  return `${hours}h${minutes ? two(minutes) : ''}`
}

/** Formats worked time to the second, so that the billed amount can be checked: 1h25 or 0h07m42s. */
export const exactDuration = (seconds: number) =>
  `${Math.floor(seconds / 3600)}h${two(Math.floor(seconds % 3600 / 60))}${seconds % 60 ? `m${two(seconds % 60)}s` : ''}`

const ages = [
  { unit: 'MIN', minutes: 1, below: 60 },
  { unit: 'HOUR', minutes: 60, below: 1440 },
  { unit: 'DAY', minutes: 1440, below: 10_080 },
  { unit: 'WEEK', minutes: 10_080, below: 43_200 },
  { unit: 'MONTH', minutes: 43_200, below: Infinity },
] as const

/** Returns how long ago a time was, in the largest unit that fits; undefined for times to come. */
export function elapsed(since: DateLike, now: Date) {
  const minutes = (now.getTime() - new Date(since).getTime()) / 60_000
  const age = ages.find(({ below }) => minutes >= 0 && minutes < below)
  return age && { count: Math.round(minutes / age.minutes), unit: age.unit }
}
