import { distanceMiles, type Position } from './distance'

export interface Fix extends Position { time: number }

/** A stay at one place, from `time` to `last`. */
export interface Stay extends Fix { kind: 'stay', last: number }
/** A trip from `start` to the last known position. */
export interface Trip {
  kind: 'trip'
  start: number
  miles: number
  last: Fix
  /** Where the trip may have ended: a stop shorter than five minutes doesn't end it. */
  pause: Fix & { miles: number }
}
export type Movement = Stay | Trip

const mile = 1609.344
// Positions within 200 metres (here in miles) count as the same place.
const near = 200 / mile
const patience = 5 * 60_000
const silence = 30 * 60_000

const isNear = (a: Position, b: Position) => distanceMiles(a, b) <= near
const stayAt = ({ latitude, longitude }: Position, time: number, last: number): Stay => ({ kind: 'stay', latitude, longitude, time, last })

/** Adds a position. Returns the current stay or trip as it is now, followed by those that begin with the position. */
export function follow(now: Movement | undefined, fix: Fix): Movement[] {
  if (!now) return [stayAt(fix, fix.time, fix.time)]
  if (now.kind === 'stay') {
    if (isNear(now, fix)) return [{ ...now, last: fix.time }]
    const miles = distanceMiles(now, fix)
    // After a long time without positions, it is unknown when the stay ended.
    const start = fix.time - now.last > silence ? fix.time : now.last
    return [{ ...now, last: start }, { kind: 'trip', start, miles, last: fix, pause: { ...fix, miles } }]
  }
  const { last, pause } = now
  if (fix.time - last.time > silence) {
    const stay = stayAt(last, last.time, last.time)
    const [rested, ...next] = follow(stay, fix)
    return [now, rested, ...next]
  }
  const miles = now.miles + distanceMiles(last, fix)
  if (!isNear(pause, fix)) return [{ ...now, miles, last: fix, pause: { ...fix, miles } }]
  if (fix.time - pause.time < patience) return [{ ...now, miles, last: fix }]
  return [{ ...now, miles: pause.miles, last: pause }, stayAt(pause, pause.time, fix.time)]
}
