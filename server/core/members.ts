import { TeamRole } from '../../model/accessRights'
import type { UserSettings } from '../../model/user'
import { sql, type Database } from './database'

/** Who belongs to a business, who owns it, and by which name others know them. */
export function memberTable(db: Database) {
  db.run(sql`create table if not exists member (
    workspace integer not null references workspace, user integer not null references user,
    role integer not null, profile text not null default '{}', primary key (workspace, user))`)
  db.run(sql`create index if not exists member_user on member (user)`)
}

export const addOwner = (db: Database, workspace: number, user: number) =>
  db.run(sql`insert into member (workspace, user, role) values (${workspace}, ${user}, ${TeamRole.Owner})`)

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

/** A guest has none. */
export function userName(db: Database, user: number) {
  const { name, settings } = db.get<{ name: string | null, settings: string }>(sql`select name, settings from user where id = ${user}`)!
  return fullName(JSON.parse(settings)) || name
}
