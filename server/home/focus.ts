import * as v from 'valibot'
import { sql } from '../core/database'
import type { House } from '../core/house'
import { check } from '../core/refusal'

/** Adds the routes for the attention list. Its most urgent entries come first. */
export function focus({ route, db, attention }: House) {
  db.run(sql`create table if not exists opened (
    user integer not null references user, focusType text not null, id text not null, date text, primary key (user, focusType, id))`)

  route('GET focus', 'user', (ask) => ({ items: attention.flatMap((room) => room(ask)).sort((a, b) => a.priority - b.priority) }))

  const entry = v.object({ focusType: v.string(), id: v.nullish(v.union([v.string(), v.number()]), ''), date: v.nullish(v.string()) })
  route('PUT focus', 'anyone', ({ caller, body }) => {
    const { focusType, id, date } = check(entry, body)
    if (caller) db.run(sql`insert or replace into opened values (${caller.user}, ${focusType}, ${String(id)}, ${date})`)
  })
}
