import * as v from 'valibot'
import { moment, optionalNumber } from '../../model/record'
import { timeZoneOf } from '../auth/user'
import { businessZone } from '../business/businessZone'
import { allOf, sql, type Database, type Sql } from '../core/database'
import { dayIn, knownZone, laterDay, momentIn } from '../core/days'
import { check } from '../core/httpError'
import { given, ofMemberOrTeam } from '../core/rights'
import type { MemberContext } from '../core/route'
import { withoutEmpty } from '../core/withoutEmpty'
import { sharingWork } from '../documents/billedWork'
import { onDocument } from '../documents/documentStore'

const filter = v.object({
  startDate: moment, endDate: moment, assignee: optionalNumber, assigneeGroupId: optionalNumber, accountId: optionalNumber,
  projectId: optionalNumber, clientId: optionalNumber, propertyId: optionalNumber,
})

/**
 * Returns the filter of a report. Its period runs from the start of the first day to the end of the last, in the time zone of the business:
 * an invoice counts for the day that is printed on it, wherever the reader is. The caller's time zone only tells which days were chosen.
 */
export function reportFilter(db: Database, { caller, query }: MemberContext) {
  const filters = check(filter, withoutEmpty(query))
  const readerZone = knownZone(query.timeZone) ?? timeZoneOf(db, caller.user)
  const timeZone = businessZone(db, caller.workspace) ?? readerZone
  const midnight = (date: string, days: number) => momentIn(`${laterDay(dayIn(date, readerZone ?? timeZone), days)}T00:00:00`, timeZone).toISOString()
  return {
    ...filters, timeZone,
    from: filters.startDate ? midnight(filters.startDate, 0) : undefined, to: filters.endDate ? midnight(filters.endDate, 1) : undefined,
  }
}
export type Period = ReturnType<typeof reportFilter>

/** The columns of a table to which the filter applies. `on` returns an SQL condition for the records of a document. */
interface Columns { date: Sql, owners?: typeof given, account?: Sql, property?: Sql, on?: (projectId: number) => Sql }

/** Returns an SQL condition for the filter. Records without a property count for the property of their document. */
export function within(period: Period, { date, owners, account, property = sql`null`, on = onDocument }: Columns) {
  const { from, to, assignee: member, assigneeGroupId: team, accountId, projectId, clientId, propertyId } = period
  const there = sql`select id from project where clientId = ${clientId} and data ->> 'propertyId' = ${propertyId}`
  return allOf(
    from && sql`${date} >= ${from}`, to && sql`${date} < ${to}`, ofMemberOrTeam({ member, team }, owners), projectId && on(projectId),
    propertyId && sql`ifnull(${property} = ${propertyId}, projectId in (${there}))`, clientId && sql`clientId = ${clientId}`,
    accountId && account && sql`${account} = ${accountId}`,
  )
}

/** Returns an SQL condition for the filter, for the table of documents. An invoice for several jobs is found with each of them. */
export const issuedIn = ({ projectId, propertyId, ...period }: Period) => allOf(
  within(period, { date: sql`data ->> 'issueDate'`, owners: given }),
  projectId && sql`(${projectId} in (project.id, parentProjectId) or project.id in (${sharingWork(projectId)}))`,
  propertyId && sql`data ->> 'propertyId' = ${propertyId}`,
)
