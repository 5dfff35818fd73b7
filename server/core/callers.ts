import type { IncomingHttpHeaders } from 'node:http'
import { TeamRole } from '../../model/accessRights'
import type { UserProfile } from '../../model/user'
import { sql, type Database } from './database'
import { addOwner, isOwner, memberTables, ownWorkspace } from './members'
import { HttpError } from './httpError'
import { startRights, withRights } from './rights'
import { hashOf, readToken } from './tokens'

/** The user who sends a request, with their rights in the current workspace. */
export interface Caller {
  user: number
  workspace: number
  /** True for accounts, false for guests. */
  signedIn: boolean
  isOwner: boolean
  role: TeamRole
  rights: UserProfile
  /** The ids of the user's teams in this workspace. */
  teams: number[]
  /** The request comes from a page that the server prints for this user. */
  isPrinting?: true
}

/** Creates the tables of users and workspaces. Guests are users, too: when they register, they keep their row and all of their records. */
export function callerTables(db: Database) {
  db.run(sql`create table if not exists workspace (id integer primary key autoincrement, business text, tax text, timeZone text)`)
  db.run(sql`create table if not exists user (
    id integer primary key autoincrement, workspace integer not null references workspace, guest text unique,
    name text unique collate nocase, email text unique collate nocase, password text, provider text,
    settings text not null default '{}', location text, createdOn text not null)`)
  memberTables(db)
}

const addWorkspace = (db: Database) => db.get<{ id: number }>(sql`insert into workspace default values returning id`)!.id

/** Creates a user with a workspace of their own. */
export function addUser(db: Database, guest: string | null = null, settings: object = {}) {
  return db.transaction(() => {
    const workspace = addWorkspace(db)
    const user = db.get<{ id: number }>(
      sql`insert into user (workspace, guest, settings, createdOn) values (${workspace}, ${guest}, ${settings}, ${new Date()}) returning id`)!.id
    addOwner(db, workspace, user)
    return user
  })
}

/** Creates another workspace for a user, for a further business. */
export function addOwnWorkspace(db: Database, user: number) {
  const workspace = addWorkspace(db)
  addOwner(db, workspace, user)
  return workspace
}

/** Returns the workspace for a user's own records: the current one if they own it, else another one of their own, never an employer's. */
export function ownWorkspaceOf(db: Database, user: number) {
  const { workspace } = db.get<{ workspace: number }>(sql`select workspace from user where id = ${user}`)!
  return isOwner(db, workspace, user) ? workspace : ownWorkspace(db, user) ?? addOwnWorkspace(db, user)
}

/** Switches a user who has left a business to their own one, else to another employer, else to the workspace without a business. */
const goHome = (db: Database, user: number) => db.transaction(() => {
  const next = db.get<{ workspace: number }>(sql`
    select workspace from member join workspace on workspace.id = workspace where user = ${user} and business is not null
    order by role = ${TeamRole.Owner} desc, member.id`)?.workspace
  db.run(sql`update user set workspace = ${next ?? ownWorkspaceOf(db, user)} where id = ${user}`)
})

export const bearerOf = (headers: IncomingHttpHeaders) => /^Bearer (.+)/.exec(headers.authorization ?? '')?.[1]

/** Returns the guest who sends a request. The guest id is their only credential, so it is stored as a hash, like a token. */
export function guestOf(db: Database, headers: IncomingHttpHeaders) {
  const id = guestId(headers)
  return id ? db.get<{ id: number }>(sql`select id from user where guest = ${hashOf(id)}`)?.id : undefined
}

function guestId(headers: IncomingHttpHeaders) {
  const id = headers['guest-auth']
  return typeof id === 'string' && /^[\w-]{43}$/.test(id) ? id : undefined
}

/**
 * Returns the user who sends a request, undefined for a visitor. Where `welcome` is given, because the request writes something, a visitor
 * becomes a guest; `welcome` is called before that and can refuse it. The header `business` names the business in which the page works, so
 * that a switch in another tab changes nothing here.
 */
export function callerOf(db: Database, headers: IncomingHttpHeaders, welcome?: () => void): Caller | undefined {
  const business = Number(headers.business) || undefined
  // A page that is being printed has the rights of the user who prints it.
  const printing = headers['print-token'] && !welcome ? readToken(db, String(headers['print-token']), 'print') : undefined
  if (printing) return { ...load(db, printing, business), isPrinting: true }
  const token = bearerOf(headers)
  if (token) {
    const user = readToken(db, token, 'access') ?? readToken(db, token, 'entry')
    if (!user) throw new HttpError(401, 'signInAgain')
    return load(db, user, business)
  }
  const known = guestOf(db, headers)
  if (known) return load(db, known)
  const id = guestId(headers)
  if (!id || !welcome) return undefined
  welcome()
  // Appointments, opening hours and reports need the time zone of guests, too.
  return load(db, addUser(db, hashOf(id), { timeZone: headers['time-zone'] }))
}

function load(db: Database, user: number, business?: number): Caller {
  const row = db.get<{ workspace: number, guest: string | null, role: TeamRole, profile: string, teams: string }>(sql`
    select member.workspace, guest, role, profile, (
      select json_group_array(team.id) from teammate join team on team.id = team
      where teammate.user = user.id and team.workspace = member.workspace) as teams
    from user join member on member.user = user.id and member.workspace = ifnull(${business}, user.workspace) where user.id = ${user}`)
  if (!row) {
    // `businessLeft` tells the page to switch to a business to which the user belongs.
    if (business) throw new HttpError(403, 'formerMember', undefined, { code: 'user_access_forbidden', businessLeft: true })
    goHome(db, user)
    return load(db, user)
  }
  const { workspace, guest, role } = row
  const profile = withRights(role, JSON.parse(row.profile))
  const isOwner = role === TeamRole.Owner
  return {
    user, workspace, role, isOwner, signedIn: guest === null, teams: JSON.parse(row.teams),
    // Owners can hide sections from themselves, but their requests are not refused.
    rights: isOwner ? { ...profile, ...startRights(role) } : profile,
  }
}

/** Returns a member of a business as if they had sent a request there. */
export const callerIn: (db: Database, user: number, workspace: number) => Caller = load
