const clocks = new Map<string, Intl.DateTimeFormat>()
function clockOf(zone: string) {
  if (clocks.size > 500) clocks.clear()
  if (!clocks.has(zone)) {
    clocks.set(zone, new Intl.DateTimeFormat('sv-SE', { dateStyle: 'short', timeStyle: 'medium', timeZone: knownZone(zone) ?? 'UTC' }))
  }
  return clocks.get(zone)!
}

/** A zone is whatever somebody's browser has named: Chrome says Etc/Unknown where it finds none. */
export function knownZone(timeZone?: string) {
  try {
    new Intl.DateTimeFormat('en', { timeZone })
    return timeZone
  } catch {
    return undefined
  }
}

/** What calendar and clock show somewhere: 2026-03-01T09:30:00 */
export const clockIn = (moment: Date | string, timeZone = 'UTC') => clockOf(timeZone).format(new Date(moment)).replace(' ', 'T')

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

export const laterDay = (date: string, days: number) => new Date(Date.parse(date) + days * day).toISOString().slice(0, 10)
