import type { Database } from './database'

/**
 * Changes thousands of records in batches, so that other requests are answered in between. `next` changes one batch and returns whether
 * there may be more. It must be safe to repeat, since a server that stops in the middle has saved only some batches.
 */
export async function inBatches(db: Database, next: () => boolean) {
  while (db.transaction(next)) await new Promise(setImmediate)
}

/** Returns rows in batches, so that other requests are answered in between: for await (const some of batchesOf(rows)) write(some) */
export async function* batchesOf<Row>(rows: Row[]) {
  const size = 500
  for (let start = 0; start < rows.length; start += size) {
    yield rows.slice(start, start + size)
    await new Promise(setImmediate)
  }
}
