import { AccessRight, TeamRole } from '../../model/accessRights'
import type { UserProfile, UserSettings } from '../../model/user'
import type { Caller } from './callers'
import { sql, type Database } from './database'
import { forbidden } from './refusal'
import type { Ask, Section } from './route'

/** Who belongs to a business, who owns it, and by which name others know them. */
export function memberTable(db: Database) {
  db.run(sql`create table if not exists member (
    workspace integer not null references workspace, user integer not null references user,
    role integer not null, profile text not null default '{}', primary key (workspace, user))`)
  db.run(sql`create index if not exists member_user on member (user)`)
}

export const addOwner = (db: Database, workspace: number, user: number) =>
  db.run(sql`insert into member (workspace, user, role) values (${workspace}, ${user}, ${TeamRole.Owner})`)

export const roleOf = (db: Database, { workspace, user }: { workspace: number, user: number }) =>
  db.get<{ role: TeamRole }>(sql`select role from member where workspace = ${workspace} and user = ${user}`)?.role

const has = (db: Database, workspace: number, user: unknown, role: TeamRole | null = null) =>
  !!db.get(sql`select 1 from member where workspace = ${workspace} and user = ${user} and role = ifnull(${role}, role)`)
export const isMember = (db: Database, workspace: number, user: unknown) => has(db, workspace, user)
export const isOwner = (db: Database, workspace: number, user: number) => has(db, workspace, user, TeamRole.Owner)

/** All owners of a business, the one who has been there longest first: in their name the business itself acts. */
export const ownersOf = (db: Database, workspace: number) =>
  db.all<{ user: number }>(sql`select user from member where workspace = ${workspace} and role = ${TeamRole.Owner} order by rowid`)
    .map(({ user }) => user)

/** The business that is somebody's own. */
export const ownWorkspace = (db: Database, user: number) =>
  db.get<{ workspace: number }>(sql`select workspace from member where user = ${user} and role = ${TeamRole.Owner} order by rowid`)?.workspace

export const areColleagues = (db: Database, one: number, other: number) => !!db.get(sql`
  select 1 from member join member as theirs on theirs.workspace = member.workspace where member.user = ${one} and theirs.user = ${other}`)

export const fullName = ({ firstName, middleName, lastName }: UserSettings) => [firstName, middleName, lastName].filter(Boolean).join(' ')

/** The names of some people, by their ids. */
export const userNames = (db: Database, users: unknown[]) => new Map(db.all<{ id: number, name: string | null, settings: string }>(sql`
  select id, name, settings from user where id in (select value from json_each(${users}))`)
  .map(({ id, name, settings }) => [id, fullName(JSON.parse(settings)) || name]))

/** A guest has none. */
export const userName = (db: Database, user: number) => userNames(db, [user]).get(user)

/** Whether somebody's right in a section is about this member, too: everybody's about themselves. */
export const isAbout = (db: Database, caller: Caller, user: number, section: Section) =>
  user === caller.user || (caller.rights[section] !== AccessRight.UserOnly && isMember(db, caller.workspace, user))

/** The member for whom somebody writes: themselves, or another whose records their right lets them change. */
export function writtenFor(db: Database, { caller, query }: { caller: Caller, query: Ask['query'] }, section: Section) {
  const user = Number(query.impersonateUserId) || caller.user
  if (!isAbout(db, caller, user, section)) throw forbidden()
  return user
}

/** What a member may do in a business, and the defaults that are set for them. */
export const profileOf = (db: Database, { workspace, user }: { workspace: number, user: number }): UserProfile =>
  JSON.parse(db.get<{ profile: string }>(sql`select profile from member where workspace = ${workspace} and user = ${user}`)?.profile ?? '{}')
