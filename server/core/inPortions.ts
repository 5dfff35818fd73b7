import type { Database } from './database'

/**
 * Changes thousands of records while others are answered in between. `next` changes some and tells whether there may be more. What it does
 * must be safe to repeat: a server that stops in the middle has kept the portions until then.
 */
export async function inPortions(db: Database, next: () => boolean) {
  while (db.transaction(next)) await new Promise(setImmediate)
}

/** Thousands of rows, some at a time, and others are answered in between: for await (const some of portionsOf(rows)) write(some) */
export async function* portionsOf<Row>(rows: Row[]) {
  const most = 500
  for (let start = 0; start < rows.length; start += most) {
    yield rows.slice(start, start + most)
    await new Promise(setImmediate)
  }
}
