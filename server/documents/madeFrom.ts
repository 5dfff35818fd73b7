import { ProjectType } from '../../model/documents/projectType'
import { sql, type Database, type Sql } from '../core/database'
import { noteEvent, type DocumentEvent } from '../history/eventLog'

/**
 * Creates the table that says which document contains work of which other one. The row (7, 3, 1) means: job 7 was made from the whole of
 * estimate 3. If it was made from a part, such as one line, the row is (7, 3, 0). A copy has no row, since it is for other work.
 */
export function madeFromTable(db: Database) {
  db.run(sql`create table if not exists madefrom (
    document integer not null references project on delete cascade, source integer not null references project on delete cascade,
    whole integer not null, primary key (document, source))`)
  db.run(sql`create index if not exists madefrom_source on madefrom (source)`)
}

/** Notes that a document contains work of another one, for people in its history and for the server in the table `madefrom`. */
export function noteSource(db: Database, document: number, event: DocumentEvent, source: number, isWhole = false) {
  noteEvent(db, document, event, source)
  db.run(sql`insert or ignore into madefrom values (${document}, ${source}, ${isWhole})`)
}

/** SQL conditions for `sourcesOf` and `madeFrom`. */
export const isEstimate = sql`typeId in (${ProjectType.Estimate}, ${ProjectType.BidResponse})`
export const isJob = sql`typeId in (${ProjectType.WorkJob}, ${ProjectType.MaterialList})`

export const idsOf = (db: Database, query: Sql) => db.all<{ id: number }>(query).map(({ id }) => id)

/** Returns the documents from which another one was made: sourcesOf(db, 7, isEstimate) finds estimate 3. */
export const sourcesOf = (db: Database, document: number, where: Sql) => idsOf(db, sql`
  select id from madefrom join project on id = source where document = ${document} and ${where} order by id`)

/** Returns the documents that were made from another one: madeFrom(db, 3, isJob) finds the jobs 7 and 8. */
export const madeFrom = (db: Database, source: number, where: Sql) => idsOf(db, sql`
  select id from madefrom join project on id = document where source = ${source} and ${where} order by id`)
