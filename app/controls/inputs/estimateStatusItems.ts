/*
 * Builds the status menu of an estimate from a table that pairs each status with a test of the
 * current one. The table's order is the menu's order. Items ask current() each time they are
 * evaluated, so they follow later changes.
 */
import { ProjectStatus as Status } from '../../../model/documents/projectStatus'
import { findText } from '../../core/texts/texts'
import type { MenuItem } from '../buttons/menuItem'

const { Draft, Pending, Sent, Bidded, Viewed, Accepted, Declined, Invoiced, Archived } = Status
/**
 * Relies on the numeric order of the statuses. Pending and Viewed are excepted, so from either
 * one, Pending, Sent and Viewed can still be chosen.
 */
const wasOnItsWay = (now: Status) => now > Sent && now !== Pending && now !== Viewed
const wasDecided = (now: Status) => now > Declined && ![Viewed, Pending, Bidded].includes(now)

const rules: [Status, (now: Status) => boolean][] = [
  [Draft, (now) => now === Draft],
  [Pending, wasOnItsWay],
  [Sent, wasOnItsWay],
  [Bidded, () => false],
  [Viewed, wasOnItsWay],
  [Accepted, (now) => now === Accepted || wasDecided(now)],
  [Declined, (now) => now === Declined || wasDecided(now)],
  [Invoiced, () => true],
  [Archived, () => false],
]

/** Returns a menu with the statuses of an estimate. Those that can't follow the current one are disabled. */
export const estimateStatusItems = (current: () => number | null | undefined, choose: (status: Status) => void): MenuItem[] =>
  rules.map(([status, isDisabled]) => ({
    label: findText(`STATUS.${status}`),
    callback: () => choose(status),
    selected: () => current() === status,
    // Bidded only appears while it is the current status.
    visible: () => status !== Bidded || current() === Bidded,
    disabled: () => {
      const now = current()
      // Without a status, everything but Invoiced can be chosen. A status of 0 would still go
      // through its rule.
      return now === null || now === undefined ? status === Invoiced : isDisabled(now)
    },
  }))
