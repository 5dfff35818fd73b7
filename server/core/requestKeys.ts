import { sql, type Database } from './database'
import { fairTurns } from './fairTurns'
import { hashOf } from './tokens'

const week = 7 * 24 * 3600_000

/**
 * Runs a request as one transaction, and only once for each query `requestKey`: if the application gets no response, it sends the same key
 * again and gets the response of the first request. A refused request can be tried again.
 *
 * Only one transaction can run at a time, so users take turns: many large requests of one user don't block all others.
 */
export function requestKeys(db: Database, freeTime?: number) {
  db.run(sql`create table if not exists answered (key text primary key, answer text, createdOn integer not null)`)
  db.run(sql`create index if not exists answered_on on answered (createdOn)`)
  const running = new Map<string, Promise<unknown>>()
  const inTurn = fairTurns({ free: freeTime })

  /** Runs a handler in a transaction. A handler can wait for something and then return a function, which gets a second transaction. */
  async function write(who: string, work: () => unknown, key?: string) {
    const keep = (answer: unknown) => {
      if (key && !isPending(answer)) {
        db.run(sql`delete from answered where createdOn < ${Date.now() - week}`)
        db.run(sql`insert into answered values (${key}, ${JSON.stringify(answer)}, ${Date.now()})`)
      }
      return answer
    }
    const { begun } = await inTurn(who, () => db.transaction(() => ({ begun: keep(work()) })))
    if (!isPending(begun)) return begun
    const answer = await begun
    if (!key && typeof answer !== 'function') return answer
    return inTurn(who, () => db.transaction(() => keep(typeof answer === 'function' ? answer() : answer)))
  }

  return async (who: string, requestKey: string | undefined, work: () => unknown) => {
    if (!requestKey) return write(who, work)
    const key = hashOf(requestKey)
    while (running.has(key)) await running.get(key)!.catch(() => {})
    const known = db.get<{ answer: string | null }>(sql`select answer from answered where key = ${key}`)
    if (known) return known.answer === null ? undefined : JSON.parse(known.answer)
    const first = write(who, work, key)
    running.set(key, first)
    return first.finally(() => running.delete(key))
  }
}

const isPending = (answer: unknown) => typeof answer === 'function' || typeof (answer as Promise<unknown> | undefined)?.then === 'function'
