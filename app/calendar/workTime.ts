import { diffSec } from '../../model/dates/dates'
import { hasEnd, isPaused, type WorkLog } from '../../model/timesheet'
import { isSameId, type Id } from '../team/teamMembers'

const since = (date: WorkLog['startDate'], now: Date) => diffSec(now, new Date(date!))

/** What was worked until now, without pauses. */
export function workedSec(log: WorkLog, now: Date) {
  if (hasEnd(log)) return log.durationSec!
  return Math.max(0, Math.round(since(log.startDate, log.lastPauseDate ? new Date(log.lastPauseDate) : now) - (log.pauseDurationSec ?? 0)))
}

/** Whether somebody's timer runs. That of a colleague keeps nobody from clocking in; visitors have none, and no id. */
export const isClockedIn = (logs: WorkLog[], userId: Id) => logs.some((log) => !hasEnd(log) && (!userId || isSameId(log.userId, userId)))

/** The pause that lasts now. */
export const pausedNowSec = (log: WorkLog, now: Date) => (isPaused(log) ? Math.max(0, Math.round(since(log.lastPauseDate, now))) : 0)

/** All pauses together. */
export const pausedSec = (log: WorkLog, now: Date) => (log.pauseDurationSec ?? 0) + pausedNowSec(log, now)

/** The record changes alone: the caller stores it. */
export function pause(log: WorkLog, now = new Date()) {
  log.lastPauseDate ??= now.toISOString()
}
export function resume(log: WorkLog, now = new Date()) {
  log.pauseDurationSec = Math.round(pausedSec(log, now))
  log.lastPauseDate = null
}
