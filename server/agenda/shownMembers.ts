import type { Caller } from '../core/callers'
import type { Database } from '../core/database'
import { isAbout, teamsNamed } from '../core/members'

/** Whose calendar is asked for; without either the caller's. */
export interface Shown { impersonateUserId?: number | null, impersonateGroupId?: number | null }

/** A member or everybody of a team, as far as the caller may see their appointments. */
export function shownMembers(db: Database, caller: Caller, { impersonateUserId: member, impersonateGroupId: team }: Shown) {
  const wanted = team ? teamsNamed(db, [team]).get(team)?.members ?? [] : [member ?? caller.user]
  return wanted.filter((user) => isAbout(db, caller, user, 'agenda'))
}
