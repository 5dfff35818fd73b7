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
