const clocks = new Map<string, Intl.DateTimeFormat | undefined>()
/** None for what is no zone: one is whatever somebody's browser has named, and Chrome says Etc/Unknown where it finds none. */
function clockOf(zone: string) {
  if (clocks.size > 500) clocks.clear()
  if (!clocks.has(zone)) {
    clocks.set(zone, undefined)
    try {
      clocks.set(zone, new Intl.DateTimeFormat('sv-SE', { dateStyle: 'short', timeStyle: 'medium', timeZone: zone }))
    } catch { /* It stays without one. */ }
  }
  return clocks.get(zone)
}

export const knownZone = (timeZone?: string) => (timeZone && clockOf(timeZone) ? timeZone : undefined)

/** What calendar and clock show somewhere: 2026-03-01T09:30:00 */
export const clockIn = (moment: Date | string, timeZone = 'UTC') => (clockOf(timeZone) ?? clockOf('UTC')!).format(new Date(moment)).replace(' ', 'T')

/** The calendar day of a moment where somebody lives: 2026-03-01. Days written like this compare as text. */
export const dayIn = (moment: Date | string, timeZone?: string) => clockIn(moment, timeZone).slice(0, 10)

const day = 86_400_000

/**
 * The moment at which a clock somewhere shows this. Of an hour that comes twice when clocks go back it is the first; in the hour that is
 * left out when they go on it is as much later.
 */
export function momentIn(clock: string, timeZone = 'UTC') {
  const wanted = Date.parse(`${clock}Z`)
  const aheadAt = (moment: number) => Date.parse(`${clockIn(new Date(moment), timeZone)}Z`) - moment
  const [first, second] = [wanted - day, wanted + day].map((near) => new Date(wanted - aheadAt(near)))
  return clockIn(first, timeZone) !== clock && clockIn(second, timeZone) === clock ? second : first
}

/** When a clock somewhere shows what another one shows at this moment. */
export const atClock = (moment: string, shownIn?: string, timeZone?: string) => momentIn(clockIn(moment, shownIn), timeZone).toISOString()

export const daysBetween = (first: string, second: string) => (Date.parse(second) - Date.parse(first)) / day
export const laterDay = (date: string, days: number) => new Date(Date.parse(date) + days * day).toISOString().slice(0, 10)
