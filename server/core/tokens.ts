import { createHash, randomBytes } from 'node:crypto'
import { sql, type Database } from './database'

/**
 * What a token is for. `entry` is the access token of a sign-in with another provider, which has no refresh token yet. `chosen` is a
 * `password` token with which a new password was set.
 */
type Purpose = 'access' | 'entry' | 'refresh' | 'password' | 'chosen' | 'payments' | 'accounting' | 'print'

export const newSecret = () => randomBytes(32).toString('base64url')
export const hashOf = (secret: string) => createHash('sha256').update(secret).digest('base64url')
const after = (seconds: number) => Date.now() + seconds * 1000

export function tokenTable(db: Database) {
  db.run(sql`create table if not exists token (
    hash text primary key, user integer not null references user, purpose text not null, expiresOn integer not null, refresh text)`)
  if (!db.get(sql`select 1 from pragma_table_info('token') where name = 'refresh'`)) db.run(sql`alter table token add column refresh text`)
  db.run(sql`create index if not exists token_expires on token (expiresOn)`)
  db.run(sql`create index if not exists token_refresh on token (refresh)`)
}

/** Creates a token for a user; only its hash is stored. An access token names the refresh token of its sign-in. */
export function issueToken(db: Database, user: number, purpose: Purpose, seconds: number, refresh?: string) {
  const token = newSecret()
  db.run(sql`delete from token where expiresOn < ${Date.now()}`)
  db.run(sql`insert into token (hash, user, purpose, expiresOn, refresh)
    values (${hashOf(token)}, ${user}, ${purpose}, ${after(seconds)}, ${refresh && hashOf(refresh)})`)
  return token
}

/** Ends a sign-in: deletes its refresh token and all of its access tokens. */
export function endSignIn(db: Database, refresh: string) {
  db.run(sql`delete from token where hash = ${hashOf(refresh)} or refresh = ${hashOf(refresh)}`)
}

/** Deletes all tokens of a user, except those of the sign-in to which the access token `except` belongs. */
export function endAllSignIns(db: Database, user: number, except = '') {
  const own = db.get<{ refresh: string | null }>(sql`select refresh from token where hash = ${hashOf(except)}`)?.refresh
  db.run(sql`delete from token where user = ${user} and hash not in (${hashOf(except)}, ${own ?? ''}) and ifnull(refresh <> ${own}, 1)`)
}

/** Returns the user to whom a token belongs, if it is valid. */
export function readToken(db: Database, token: string, purpose: Purpose) {
  return db.get<{ user: number }>(
    sql`select user from token where hash = ${hashOf(token)} and purpose = ${purpose} and expiresOn > ${Date.now()}`)?.user
}

/** Extends the lifetime of a token. */
export function renewToken(db: Database, token: string, seconds: number) {
  db.run(sql`update token set expiresOn = ${after(seconds)} where hash = ${hashOf(token)}`)
}

/** Creates the refresh token of a sign-in with another provider, only once: its `entry` token becomes an ordinary access token. */
export function settleEntry(db: Database, token: string, seconds: number) {
  const entry = db.get<{ user: number }>(sql`select user from token where hash = ${hashOf(token)} and purpose = 'entry'`)
  if (!entry) return undefined
  const refresh = issueToken(db, entry.user, 'refresh', seconds)
  db.run(sql`update token set purpose = 'access', refresh = ${hashOf(refresh)} where hash = ${hashOf(token)}`)
  return refresh
}

/** Like readToken(), but deletes the token, so that it works only once. */
export function spendToken(db: Database, token: string, purpose: Purpose) {
  const user = readToken(db, token, purpose)
  if (user) db.run(sql`delete from token where hash = ${hashOf(token)}`)
  return user
}
