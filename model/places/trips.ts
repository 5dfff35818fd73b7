import { distanceMiles, type Position } from './distance'

export interface Fix extends Position { time: number }

/** Where somebody is now: at a place since a moment, or on the way with the distance until now. */
export interface Stay extends Fix { kind: 'stay', last: number }
export interface Trip {
  kind: 'trip'
  start: number
  miles: number
  last: Fix
  /** Where they may have stopped: nobody knows before five minutes are over. */
  pause: Fix & { miles: number }
}
export type Movement = Stay | Trip

const mile = 1609.344
const near = 200 / mile
const patience = 5 * 60_000
const silence = 30 * 60_000

const isNear = (a: Position, b: Position) => distanceMiles(a, b) <= near
const stayAt = ({ latitude, longitude }: Position, time: number, last: number): Stay => ({ kind: 'stay', latitude, longitude, time, last })

/** One more position. Answers what goes on and what begins with it: whoever stops ends a trip, whoever leaves ends a stay. */
export function follow(now: Movement | undefined, fix: Fix): Movement[] {
  if (!now) return [stayAt(fix, fix.time, fix.time)]
  if (now.kind === 'stay') {
    if (isNear(now, fix)) return [{ ...now, last: fix.time }]
    const miles = distanceMiles(now, fix)
    // After a long silence nobody knows when they left.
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
