import { AccessRight, isUserOnly, isVisible, TeamRole } from '../../model/accessRights'
import type { Section, UserProfile } from '../../model/user'
import type { Caller } from './callers'
import { sql, type Sql } from './database'

const { UserOnly, MyTeam, Hidden, ViewAll, ReadOnly } = AccessRight
type Rights = Record<Section, AccessRight>

const all = (right: AccessRight): Rights => ({
  photos: right, clients: right, estimates: right, invoices: right, items: right, agenda: right, jobs: right, projects: right,
  timesheet: right, mileages: right, expenses: right, incomes: right, reports: right, requests: right, rfps: right, forms: right,
  // For money accounts, `UserOnly` means all accounts of the business, not only the user's own.
  accounts: UserOnly,
})

/** Returns the default rights of a role, which owners can change for each member. */
export function startRights(role: TeamRole): Rights {
  if (role === TeamRole.Owner || role === TeamRole.Admin) return all(MyTeam)
  if (role === TeamRole.Accountant) {
    return {
      ...all(ReadOnly), photos: UserOnly,
      invoices: MyTeam, timesheet: MyTeam, mileages: MyTeam, expenses: MyTeam, incomes: MyTeam, reports: MyTeam,
    }
  }
  // Employees use items and templates, but don't see what the business earns.
  return { ...all(UserOnly), items: ViewAll, forms: ViewAll, invoices: Hidden, incomes: Hidden, reports: Hidden, accounts: Hidden }
}

/** Completes the stored profile of a member: adds default rights, and what follows from the role and other rights. */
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

/** The columns that say who has created a record and, for some kinds, to which member or team it was given. */
interface Owners { user: Sql, assignee?: Sql, team?: Sql }

/** For tables whose records can be given to a member or a team. */
export const given: Owners = { user: sql`user`, assignee: sql`assignee`, team: sql`assigneeGroupId` }

/** SQL condition for the right "User": records that the caller has created, or that were given to them or one of their teams. */
export function mine(caller: Caller | undefined, { user, assignee, team }: Owners = { user: sql`user` }) {
  const made = sql`${user} = ${caller?.user}`
  return assignee && team
    // Some pages send ids as strings.
    ? sql`(${made} or cast(${assignee} as integer) = ${caller?.user}
        or ${team} in (select value from json_each(${caller?.teams ?? []})))`
    : made
}

/** Like mine(), but checks a record that was already read. */
export const isMine = ({ user, teams }: Caller, record: { userId?: unknown, assignee?: unknown, assigneeGroupId?: unknown }) =>
  Number(record.userId) === user || Number(record.assignee) === user || teams.includes(Number(record.assigneeGroupId))

/** SQL condition: records of the caller's business that their right in a section lets them see. */
export function seenIn(caller: Caller, section: Section, owners?: Owners) {
  const right = caller.rights[section]
  const isNarrow = isUserOnly(right) && section !== 'accounts'
  return sql`workspace = ${caller.workspace} and ${isVisible(right)} and ${isNarrow ? mine(caller, owners) : sql`1`}`
}

/** SQL condition for lists filtered by a member or team: records given to them, and those that they created and gave to nobody. */
export function ofMemberOrTeam({ member, team }: { member?: number | null, team?: number | null }, owners: Owners = { user: sql`user` }) {
  if (!member && !team) return sql`1`
  const people = member ? sql`select ${member}` : sql`select user from teammate where team = ${team}`
  const teams = member ? sql`select team from teammate where user = ${member}` : sql`select ${team}`
  const made = sql`${owners.user} in (${people})`
  if (!owners.assignee || !owners.team) return made
  return sql`(${owners.team} in (${teams}) or cast(${owners.assignee} as integer) in (${people})
    or (${made} and ${owners.assignee} is null and ${owners.team} is null))`
}
