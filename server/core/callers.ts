import type { IncomingHttpHeaders } from 'node:http'
import { TeamRole } from '../../model/accessRights'
import type { UserProfile } from '../../model/user'
import { sql, type Database } from './database'
import { addOwner, memberTable, ownWorkspace } from './members'
import { Refusal } from './refusal'
import { hashOf, readToken } from './tokens'

/** Who asks, and with which rights in the workspace that they are in now. */
export interface Caller {
  user: number
  workspace: number
  /** An account; guests have not signed in. */
  signedIn: boolean
  isOwner: boolean
  rights: UserProfile
  /** It is a page on its way to paper that reads, not the user. */
  isPrinting?: true
}

/** Guests and accounts are users alike: whoever registers keeps their row, and with it all that they did before. */
export function callerTables(db: Database) {
  db.run(sql`create table if not exists workspace (id integer primary key autoincrement, business text, tax text)`)
  db.run(sql`create table if not exists user (
    id integer primary key autoincrement, workspace integer not null references workspace, guest text unique,
    name text unique collate nocase, email text unique collate nocase, password text, provider text,
    settings text not null default '{}', location text, createdOn text not null)`)
  memberTable(db)
}

const addWorkspace = (db: Database) => db.get<{ id: number }>(sql`insert into workspace default values returning id`)!.id

/** A new user in a new workspace. */
export function addUser(db: Database, guest: string | null = null) {
  return db.transaction(() => {
    const workspace = addWorkspace(db)
    const user = db.get<{ id: number }>(
      sql`insert into user (workspace, guest, createdOn) values (${workspace}, ${guest}, ${new Date()}) returning id`)!.id
    addOwner(db, workspace, user)
    return user
  })
}

/** Who is no longer a member of a business goes on in their own workspace. */
function goHome(db: Database, user: number) {
  db.transaction(() => {
    const own = ownWorkspace(db, user)
    const workspace = own ?? addWorkspace(db)
    if (!own) addOwner(db, workspace, user)
    db.run(sql`update user set workspace = ${workspace} where id = ${user}`)
  })
}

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

/** Nobody, for a visitor. A guest comes into being with the first thing that they write: `welcome` is called before that. */
export function callerOf(db: Database, headers: IncomingHttpHeaders, welcome?: () => void): Caller | undefined {
  // A page that is being printed reads as whoever asked for the paper.
  const printing = headers['print-token'] && !welcome ? readToken(db, String(headers['print-token']), 'print') : undefined
  if (printing) return { ...load(db, printing), isPrinting: true }
  const token = bearerOf(headers)
  if (token) {
    const user = readToken(db, token, 'access') ?? readToken(db, token, 'entry')
    if (!user) throw new Refusal(401, 'signInAgain')
    return load(db, user)
  }
  const known = guestOf(db, headers)
  if (known) return load(db, known)
  const id = guestId(headers)
  if (!id || !welcome) return undefined
  welcome()
  return load(db, addUser(db, hashOf(id)))
}

function load(db: Database, user: number): Caller {
  const row = db.get<{ workspace: number, guest: string | null, role: TeamRole, profile: string }>(sql`
    select user.workspace, guest, role, profile from user
    join member on member.user = user.id and member.workspace = user.workspace where user.id = ${user}`)
  if (!row) {
    goHome(db, user)
    return load(db, user)
  }
  return {
    user, workspace: row.workspace, signedIn: row.guest === null, isOwner: row.role === TeamRole.Owner, rights: JSON.parse(row.profile),
  }
}
