import type { Database } from './database'

/**
 * Changes thousands of records while others are answered in between. `next` changes some and tells whether there may be more. What it does
 * must be safe to repeat: a server that stops in the middle has kept the portions until then.
 */
export async function inPortions(db: Database, next: () => boolean) {
  while (db.transaction(next)) await new Promise(setImmediate)
}
