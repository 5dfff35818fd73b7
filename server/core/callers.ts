import type { IncomingHttpHeaders } from 'node:http'
import { TeamRole } from '../../model/accessRights'
import type { UserProfile } from '../../model/user'
import { sql, type Database } from './database'
import { addOwner, isOwner, memberTables, ownWorkspace } from './members'
import { Refusal } from './refusal'
import { startRights, withRights } from './rights'
import { hashOf, readToken } from './tokens'

/** Who asks, and with which rights in the workspace that they are in now. */
export interface Caller {
  user: number
  workspace: number
  /** An account; guests have not signed in. */
  signedIn: boolean
  isOwner: boolean
  role: TeamRole
  rights: UserProfile
  /** The teams to which they belong there. */
  teams: number[]
  /** It is a page on its way to paper that reads, not the user. */
  isPrinting?: true
}

/** Guests and accounts are users alike: whoever registers keeps their row, and with it all that they did before. */
export function callerTables(db: Database) {
  db.run(sql`create table if not exists workspace (id integer primary key autoincrement, business text, tax text, timeZone text)`)
  db.run(sql`create table if not exists user (
    id integer primary key autoincrement, workspace integer not null references workspace, guest text unique,
    name text unique collate nocase, email text unique collate nocase, password text, provider text,
    settings text not null default '{}', location text, createdOn text not null)`)
  memberTables(db)
}

const addWorkspace = (db: Database) => db.get<{ id: number }>(sql`insert into workspace default values returning id`)!.id

/** A new user in a new workspace. */
export function addUser(db: Database, guest: string | null = null, settings: object = {}) {
  return db.transaction(() => {
    const workspace = addWorkspace(db)
    const user = db.get<{ id: number }>(
      sql`insert into user (workspace, guest, settings, createdOn) values (${workspace}, ${guest}, ${settings}, ${new Date()}) returning id`)!.id
    addOwner(db, workspace, user)
    return user
  })
}

/** Another workspace of somebody, for a business of its own. */
export function addOwnWorkspace(db: Database, user: number) {
  const workspace = addWorkspace(db)
  addOwner(db, workspace, user)
  return workspace
}

/** Where that belongs which somebody did alone: the business in which they work, if it is theirs, and never an employer's. */
export function homeOf(db: Database, user: number) {
  const { workspace } = db.get<{ workspace: number }>(sql`select workspace from user where id = ${user}`)!
  return isOwner(db, workspace, user) ? workspace : ownWorkspace(db, user) ?? addOwnWorkspace(db, user)
}

/** Who is no longer a member of a business goes on in their own workspace. */
const goHome = (db: Database, user: number) => db.transaction(() => {
  db.run(sql`update user set workspace = ${homeOf(db, user)} where id = ${user}`)
})

export const bearerOf = (headers: IncomingHttpHeaders) => /^Bearer (.+)/.exec(headers.authorization ?? '')?.[1]

/** The guest of a request. A guest id is the guest's only credential, so it is kept as a hash like a token. */
export function guestOf(db: Database, headers: IncomingHttpHeaders) {
  const id = guestId(headers)
  return id ? db.get<{ id: number }>(sql`select id from user where guest = ${hashOf(id)}`)?.id : undefined
}

function guestId(headers: IncomingHttpHeaders) {
  const id = headers['guest-auth']
  return typeof id === 'string' && /^[\w-]{43}$/.test(id) ? id : undefined
}

/**
 * Nobody, for a visitor. A guest comes into being with the first thing that they write: `welcome` is called before that. A page says in
 * which business it works, so that a switch in another tab changes nothing here.
 */
export function callerOf(db: Database, headers: IncomingHttpHeaders, welcome?: () => void): Caller | undefined {
  const business = Number(headers.business) || undefined
  // A page that is being printed reads as whoever asked for the paper.
  const printing = headers['print-token'] && !welcome ? readToken(db, String(headers['print-token']), 'print') : undefined
  if (printing) return { ...load(db, printing, business), isPrinting: true }
  const token = bearerOf(headers)
  if (token) {
    const user = readToken(db, token, 'access') ?? readToken(db, token, 'entry')
    if (!user) throw new Refusal(401, 'signInAgain')
    return load(db, user, business)
  }
  const known = guestOf(db, headers)
  if (known) return load(db, known)
  const id = guestId(headers)
  if (!id || !welcome) return undefined
  welcome()
  // Appointments, opening hours and reports go by the clocks of guests, too.
  return load(db, addUser(db, hashOf(id), { timeZone: headers['time-zone'] }))
}

function load(db: Database, user: number, business?: number): Caller {
  const row = db.get<{ workspace: number, guest: string | null, role: TeamRole, profile: string, teams: string }>(sql`
    select member.workspace, guest, role, profile, (
      select json_group_array(team.id) from teammate join team on team.id = team
      where teammate.user = user.id and team.workspace = member.workspace) as teams
    from user join member on member.user = user.id and member.workspace = ifnull(${business}, user.workspace) where user.id = ${user}`)
  if (!row) {
    // The page goes on in a business to which its user belongs.
    if (business) throw new Refusal(403, 'formerMember', undefined, { code: 'user_access_forbidden', businessLeft: true })
    goHome(db, user)
    return load(db, user)
  }
  const { workspace, guest, role } = row
  const profile = withRights(role, JSON.parse(row.profile))
  const isOwner = role === TeamRole.Owner
  return {
    user, workspace, role, isOwner, signedIn: guest === null, teams: JSON.parse(row.teams),
    // What owners hide from themselves is not refused to them.
    rights: isOwner ? { ...profile, ...startRights(role) } : profile,
  }
}

/** A member as they would ask in their business. */
export const callerIn: (db: Database, user: number, workspace: number) => Caller = load
