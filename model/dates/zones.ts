/** Date formats by time zone, because making one takes forty times as long as using it. */
const clocks = new Map<string, Intl.DateTimeFormat | undefined>()
/** Returns the date format of a time zone, undefined for unknown ones: browsers can send any name, such as Chrome's Etc/Unknown. */
function clockOf(zone: string) {
  if (clocks.size > 500) clocks.clear()
  if (!clocks.has(zone)) {
    clocks.set(zone, undefined)
    try {
      // Swedish dates are written as in ISO 8601. Old browsers don't know `dateStyle`, which would be shorter.
      clocks.set(zone, new Intl.DateTimeFormat('sv-SE', {
        timeZone: zone, year: 'numeric', month: '2-digit', day: '2-digit', hour: '2-digit', minute: '2-digit', second: '2-digit',
      }))
    } catch { /* Unknown zones stay undefined. */ }
  }
  return clocks.get(zone)
}

export const knownZone = (timeZone?: string | null) => (timeZone && clockOf(timeZone) ? timeZone : undefined)

/** Returns the local date and time in a time zone: 2026-03-01T09:30:00 */
export const clockIn = (moment: Date | string, timeZone = 'UTC') => (clockOf(timeZone) ?? clockOf('UTC')!).format(new Date(moment)).replace(' ', 'T')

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
