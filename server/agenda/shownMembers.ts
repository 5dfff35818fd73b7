import type { Caller } from '../core/callers'
import { sql, type Database } from '../core/database'
import { isAbout, isOwner, membersIn, teamsNamed } from '../core/members'

/** Whose calendar is asked for; without either the caller's. */
export interface Shown { impersonateUserId?: number | null, impersonateGroupId?: number | null }

/** A member or everybody of a team, as far as the caller may see their appointments. */
export function shownMembers(db: Database, caller: Caller, { impersonateUserId: member, impersonateGroupId: team }: Shown) {
  const wanted = team ? teamsNamed(db, [team]).get(team)?.members ?? [] : [member ?? caller.user]
  return wanted.filter((user) => isAbout(db, caller, user, 'agenda'))
}

/**
 * What stands in the calendars of some members, for a query: what they or one of their teams were given, and what nobody else was given of
 * theirs. Whom somebody would still have visited who has left is the owners' business.
 */
export function calendarOf(db: Database, workspace: number, users: number[]) {
  const [people, staff] = [users, membersIn(db, workspace)].map((list) => sql`select value from json_each(${list})`)
  const isLeft = users.some((user) => isOwner(db, workspace, user)) ? sql`endDate > ${new Date()} and case when assigneeGroupId is null
    then ifnull(cast(assignee as integer), user) not in (${staff})
    else not exists (select 1 from teammate where team = assigneeGroupId and teammate.user in (${staff})) end` : sql`0`
  return sql`(assigneeGroupId in (select team from teammate where user in (${people}))
    or (assigneeGroupId is null and ifnull(cast(assignee as integer), user) in (${people})) or (${isLeft}))`
}
