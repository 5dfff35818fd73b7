import { diffSec } from '../../model/dates/dates'
import { hasEnd, isPaused, type WorkLog } from '../../model/timesheet'
import { isSameId, type Id } from '../team/teamMembers'

const since = (date: WorkLog['startDate'], now: Date) => diffSec(now, new Date(date!))

/** Returns the seconds worked until now, without pauses. */
export function workedSec(log: WorkLog, now: Date) {
  if (hasEnd(log)) return log.durationSec!
  return Math.max(0, Math.round(since(log.startDate, log.lastPauseDate ? new Date(log.lastPauseDate) : now) - (log.pauseDurationSec ?? 0)))
}

/** Returns whether a timer of this user is running; timers of colleagues don't count. A visitor has no id, and no colleagues either. */
export const isClockedIn = (logs: WorkLog[], userId: Id) => logs.some((log) => !hasEnd(log) && (!userId || isSameId(log.userId, userId)))

/** Returns the seconds of the current pause. */
export const pausedNowSec = (log: WorkLog, now: Date) => (isPaused(log) ? Math.max(0, Math.round(since(log.lastPauseDate, now))) : 0)

/** Returns the seconds of all pauses together. */
export const pausedSec = (log: WorkLog, now: Date) => (log.pauseDurationSec ?? 0) + pausedNowSec(log, now)

/** Pauses a timer. Like `resume`, only changes the record: the caller saves it. */
export function pause(log: WorkLog, now = new Date()) {
  log.lastPauseDate ??= now.toISOString()
}
export function resume(log: WorkLog, now = new Date()) {
  log.pauseDurationSec = Math.round(pausedSec(log, now))
  log.lastPauseDate = null
}
