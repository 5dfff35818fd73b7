import type { Caller } from '../core/callers'
import { sql, type Database } from '../core/database'
import { isAbout, isOwner, membersIn, teamsNamed } from '../core/members'

/** The member or team whose calendar is requested. Without either, it is the caller's own. */
export interface Shown { impersonateUserId?: number | null, impersonateGroupId?: number | null }

/** Returns the requested member or the members of the team, without those whose appointments the caller may not see. */
export function shownMembers(db: Database, caller: Caller, { impersonateUserId: member, impersonateGroupId: team }: Shown) {
  const members = team ? teamsNamed(db, [team]).get(team)?.members ?? [] : [member ?? caller.user]
  return members.filter((user) => isAbout(db, caller, user, 'agenda'))
}

/**
 * Returns an SQL condition for the appointments in the calendars of some members: those assigned to them or their teams, and those that
 * they created and assigned to nobody. Owners also get future appointments of members who have left the business.
 */
export function calendarOf(db: Database, workspace: number, users: number[]) {
  const [people, staff] = [users, membersIn(db, workspace)].map((list) => sql`select value from json_each(${list})`)
  const ofFormerMembers = users.some((user) => isOwner(db, workspace, user)) ? sql`endDate > ${new Date()} and case when assigneeGroupId is null
    then ifnull(cast(assignee as integer), user) not in (${staff})
    else not exists (select 1 from teammate where team = assigneeGroupId and teammate.user in (${staff})) end` : sql`0`
  return sql`(assigneeGroupId in (select team from teammate where user in (${people}))
    or (assigneeGroupId is null and ifnull(cast(assignee as integer), user) in (${people})) or (${ofFormerMembers}))`
}
