import * as v from 'valibot'
import { requiredNumber } from '../../model/record'
import { sql, type Database } from '../core/database'
import { check } from '../core/httpError'

export const laborTable = (db: Database) =>
  db.run(sql`create table if not exists labor (workspace integer primary key references workspace, rate real not null)`)

/** The price of an hour of work, until the business sets its own. */
const usual = 0

export const laborRate = (db: Database, workspace?: number) =>
  db.get<{ rate: number }>(sql`select rate from labor where workspace = ${workspace}`)?.rate ?? usual

/**
 * Returns a function that chooses the price of an hour: the rate of its service, else the one chosen for the invoice, else the usual one.
 */
export function billedRate(db: Database, workspace: number, chosen?: number | null) {
  const other = chosen ?? laborRate(db, workspace)
  return (serviceRate?: number | null) => serviceRate ?? other
}

const labor = v.object({ children: v.pipe(v.array(v.object({ rate: requiredNumber })), v.minLength(1)) })

/** Saves the usual price of an hour. The application sends it in the first element of the template for hours of work. */
export function keepLaborRate(db: Database, workspace: number, design: unknown) {
  const [{ rate }] = check(labor, design).children
  db.run(sql`insert or replace into labor values (${workspace}, ${rate})`)
}
