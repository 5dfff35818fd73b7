const clocks = new Map<string, Intl.DateTimeFormat | undefined>()
/** Returns the date format of a time zone, undefined for unknown ones: browsers can send any name, such as Chrome's Etc/Unknown. */
function clockOf(zone: string) {
  if (clocks.size > 500) clocks.clear()
  if (!clocks.has(zone)) {
    clocks.set(zone, undefined)
    try {
      clocks.set(zone, new Intl.DateTimeFormat('sv-SE', { dateStyle: 'short', timeStyle: 'medium', timeZone: zone }))
    } catch { /* Unknown zones stay undefined. */ }
  }
  return clocks.get(zone)
}

export const knownZone = (timeZone?: string) => (timeZone && clockOf(timeZone) ? timeZone : undefined)

/** Returns the local date and time in a time zone: 2026-03-01T09:30:00 */
export const clockIn = (moment: Date | string, timeZone = 'UTC') => (clockOf(timeZone) ?? clockOf('UTC')!).format(new Date(moment)).replace(' ', 'T')

/** Returns the local date in a time zone: 2026-03-01. Such dates can be compared as text. */
export const dayIn = (moment: Date | string, timeZone?: string) => clockIn(moment, timeZone).slice(0, 10)

/** Returns whether English texts from a time zone have the month first: 3/4 is March 4 in New York, but April 3 in London. */
export const isMonthFirst = (timeZone?: string) => !timeZone || /^(America|US)\/|Honolulu|Guam|Manila/.test(timeZone)

const day = 86_400_000

/**
 * Returns the moment at which clocks in a time zone show this date and time (2026-03-01T09:30:00). If an hour comes twice, as clocks go
 * back, the first one counts. A time that is skipped, as clocks go forward, counts as much later: 02:30 as 03:30.
 */
export function momentIn(clock: string, timeZone = 'UTC') {
  const wanted = Date.parse(`${clock}Z`)
  const aheadAt = (moment: number) => Date.parse(`${clockIn(new Date(moment), timeZone)}Z`) - moment
  const [first, second] = [wanted - day, wanted + day].map((near) => new Date(wanted - aheadAt(near)))
  return clockIn(first, timeZone) !== clock && clockIn(second, timeZone) === clock ? second : first
}

/** Returns when clocks in `timeZone` show the date and time that clocks in `shownIn` show at `moment`. */
export const atClock = (moment: string, shownIn?: string, timeZone?: string) => momentIn(clockIn(moment, shownIn), timeZone).toISOString()

export const daysBetween = (first: string, second: string) => (Date.parse(second) - Date.parse(first)) / day
export const laterDay = (date: string, days: number) => new Date(Date.parse(date) + days * day).toISOString().slice(0, 10)
