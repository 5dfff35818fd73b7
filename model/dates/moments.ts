import { addMS, getZoneOffset } from './dates'
import { clockIn, knownZone } from './zones'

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

/** Returns the moment at which clocks in a time zone show the local day and time of this date. The opposite of clockDate. */
export function momentAt(clock: Date, timeZone?: string | null) {
  const zone = knownZone(timeZone)
  return zone ? momentIn(addMS(clock, 60_000 * getZoneOffset(clock)).toISOString().slice(0, 19), zone) : clock
}
