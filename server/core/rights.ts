import { AccessRight, isUserOnly, isVisible, TeamRole } from '../../model/accessRights'
import type { Section, UserProfile } from '../../model/user'
import type { Caller } from './callers'
import { sql, type Sql } from './database'

const { UserOnly, MyTeam, Hidden, ViewAll, ReadOnly } = AccessRight
type Rights = Record<Section, AccessRight>

const all = (right: AccessRight): Rights => ({
  photos: right, clients: right, estimates: right, invoices: right, items: right, agenda: right, jobs: right, projects: right,
  timesheet: right, mileages: right, expenses: right, incomes: right, reports: right, requests: right, rfps: right, forms: right,
  // All money accounts or none.
  accounts: UserOnly,
})

/** What somebody may see and change until an owner says otherwise. */
export function startRights(role: TeamRole): Rights {
  if (role === TeamRole.Owner || role === TeamRole.Admin) return all(MyTeam)
  if (role === TeamRole.Accountant) {
    return {
      ...all(ReadOnly), photos: UserOnly,
      invoices: MyTeam, timesheet: MyTeam, mileages: MyTeam, expenses: MyTeam, incomes: MyTeam, reports: MyTeam,
    }
  }
  // Items and templates are there to be used; what the business earns is not theirs to know.
  return { ...all(UserOnly), items: ViewAll, forms: ViewAll, invoices: Hidden, incomes: Hidden, reports: Hidden, accounts: Hidden }
}

/** A member's profile with a value for each right, and what follows from role and rights. */
export function withRights(role: TeamRole, stored: UserProfile): UserProfile {
  const isOwner = role === TeamRole.Owner
  const chosen = Object.fromEntries(Object.entries(stored).filter(([, value]) => value !== null && value !== undefined)) as UserProfile
  const profile = { dashboard: UserOnly, defaultAppointmentDurationSec: 3600, ...startRights(role), ...chosen }
  return {
    ...profile, jobsPrices: isVisible(profile.invoices) ? UserOnly : Hidden,
    canInvite: isOwner || role === TeamRole.Admin, canEditTax: isOwner, canEditWorklogRate: isOwner, canEditMileageRate: isOwner,
    canEditBackgroundGPSFreqSec: true,
  }
}

/** Where a table says whose its records are; those of some kinds can be given to a member or a team. */
interface Owners { user: Sql, assignee?: Sql, team?: Sql }

/** For the tables of records that can be given away. */
export const given: Owners = { user: sql`user`, assignee: sql`assignee`, team: sql`assigneeGroupId` }

/** What "User" means in every section, for a query: made by the caller, or given to them or to one of their teams. */
export function mine(caller: Caller | undefined, { user, assignee, team }: Owners = { user: sql`user` }) {
  const made = sql`${user} = ${caller?.user}`
  return assignee && team
    // Some pages send ids as text.
    ? sql`(${made} or cast(${assignee} as integer) = ${caller?.user}
        or ${team} in (select value from json_each(${caller?.teams ?? []})))`
    : made
}

/** The same for one record. */
export const isMine = ({ user, teams }: Caller, record: { userId?: unknown, assignee?: unknown, assigneeGroupId?: unknown }) =>
  Number(record.userId) === user || Number(record.assignee) === user || teams.includes(Number(record.assigneeGroupId))

/** The records of the caller's business that their right in a section shows, for a query. */
export function seenIn(caller: Caller, section: Section, owners?: Owners) {
  const right = caller.rights[section]
  const isNarrow = isUserOnly(right) && section !== 'accounts'
  return sql`workspace = ${caller.workspace} and ${isVisible(right)} and ${isNarrow ? mine(caller, owners) : sql`1`}`
}

/** What a list shows that is narrowed to a member or to a team, for a query: what they do, and what nobody else was given of theirs. */
export function workOf({ member, team }: { member?: number | null, team?: number | null }, owners: Owners = { user: sql`user` }) {
  if (!member && !team) return sql`1`
  const people = member ? sql`select ${member}` : sql`select user from teammate where team = ${team}`
  const teams = member ? sql`select team from teammate where user = ${member}` : sql`select ${team}`
  const made = sql`${owners.user} in (${people})`
  if (!owners.assignee || !owners.team) return made
  return sql`(${owners.team} in (${teams}) or cast(${owners.assignee} as integer) in (${people})
    or (${made} and ${owners.assignee} is null and ${owners.team} is null))`
}
