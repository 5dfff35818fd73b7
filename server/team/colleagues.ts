import { TeamRole } from '../../model/accessRights'
import type { TeamMember, UserGroupLink } from '../../model/team'
import { businessIn } from '../business/businessOf'
import { sql, type Database, type Sql } from '../core/database'
import { userNames } from '../core/members'

/** An entry in a business's list of people; without a `user`, the person was invited and has not joined yet. */
export interface Colleague {
  id: number
  workspace: number
  user: number | null
  role: TeamRole
  data: string
  suspended: 0 | 1
  deleted: 0 | 1
}

export interface Team { id: number, workspace: number, name: string | null, color: string | null, isVisible: 0 | 1, project: number | null }

/** Colors of members, easy to tell apart, in the order in which new members get them. */
const colors = [
  '#1976D2', '#E65100', '#2E7D32', '#8E24AA', '#C62828', '#00838F', '#6D4C41', '#AD1457', '#558B2F', '#4527A0', '#B28704', '#455A64',
]
const freeColor = (taken: unknown[]) => colors.find((color) => !taken.includes(color)) ?? colors[taken.length % colors.length]

export const colleaguesIn = (db: Database, workspace: number, where: Sql = sql`1`) => db.all<Colleague>(sql`
  select id, workspace, user, role, data, suspended, deleted from colleague where workspace = ${workspace} and (${where}) order by id`)

/**
 * Converts entries of one business to members as lists show them. `sees` returns whose rates are included: only the member and the owners
 * may see them.
 */
export function membersOf(db: Database, entries: Colleague[], sees: (entry: Colleague) => boolean): TeamMember[] {
  const ids = entries.map(({ user }) => user)
  const names = userNames(db, ids)
  const addresses = new Map(db.all<{ id: number, email: string | null }>(sql`
    select id, email from user where id in (select value from json_each(${ids}))`).map(({ id, email }) => [id, email]))
  const business = businessIn(db, entries[0]?.workspace ?? null)
  const given: string[] = []
  return entries.map((entry) => {
    const { id, user, role, suspended, deleted, workspace } = entry
    const {
      defaultRate, defaultMileageRate, email = addresses.get(user!), color = freeColor(given), ...more
    }: TeamMember = JSON.parse(entry.data)
    given.push(color!)
    return {
      ...more, id, role, color, email, userId: user === null ? null : String(user), groupId: null, isAGroup: false,
      userName: names.get(user!) ?? more.userName ?? email ?? more.phone ?? '', accepted: user !== null,
      suspended: !!suspended, deleted: !!deleted, disabled: false, businessId: business ? workspace : null, businessName: business?.name,
      ...sees(entry) && { defaultRate, defaultMileageRate },
    }
  })
}

/** Returns the color for the next new member. */
export const nextColor = (db: Database, workspace: number) =>
  freeColor(membersOf(db, colleaguesIn(db, workspace), () => false).map(({ color }) => color))

/** Returns the visible teams of a business, each with those of the given members who belong to it. */
export function teamsIn(db: Database, workspace: number, members: TeamMember[]): TeamMember[] {
  const business = businessIn(db, workspace)
  return db.all<Team>(sql`select * from team where workspace = ${workspace} and isVisible order by plain(name), id`).map((team) => {
    const users = new Set(db.all<{ user: number }>(sql`select user from teammate where team = ${team.id}`).map(({ user }) => String(user)))
    return {
      id: team.id, groupId: team.id, userId: null, isAGroup: true, userName: team.name, color: team.color, accepted: true,
      businessId: business ? workspace : null, businessName: business?.name,
      teamUsers: members.filter(({ userId }) => userId && users.has(userId)),
    }
  })
}

export function groupAnswer(db: Database, { id, name, color, isVisible, project }: Team) {
  const users = db.all<{ user: number }>(sql`select user from teammate where team = ${id} order by user`).map(({ user }) => user)
  const names = userNames(db, users)
  const items: UserGroupLink[] = users.map((user) => ({ id, userId: String(user), groupId: id, userName: names.get(user) }))
  return { id, name, userName: name, color, isVisible: !!isVisible, projectId: project, items }
}
