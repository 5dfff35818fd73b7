import { isVisible } from '../../model/accessRights'
import { mileageRecord, type MileageTripLink } from '../../model/mileages'
import { distanceUnit } from '../auth/user'
import { allOf, sql } from '../core/database'
import type { Server } from '../core/server'
import { userNames, withRate } from '../core/members'
import { HttpError } from '../core/httpError'
import { resource } from '../core/resource'
import { belongsTo, holds } from '../core/search'
import { withoutEmpty } from '../core/withoutEmpty'
import { invoicesOver, isUnbilled } from '../documents/work'
import { onDocument } from '../documents/documentStore'

/** Adds the routes for mileages: distances driven for the business, with a rate. */
export function mileages(server: Server) {
  const { route, db } = server
  const mileages = resource(server, 'mileage', {
    record: mileageRecord, right: 'mileages', search: ['name', 'description'], periods: 'date',
    columns: ['date', 'distance', 'distanceUnit', 'rate', 'projectId', 'clientId'],
    computed: ['invoiceId', 'createdOn', 'owner', 'assignee', 'status', 'statusModifiedOn'],
    refers: { projectId: 'project', clientId: 'client' }, drafts: {},
    save: ({ ctx, old, next }) => ({
      ...ctx?.caller && old && !ctx.caller.rights.canEditMileageRate && { rate: old.rate },
      createdOn: old?.createdOn ?? new Date().toISOString(), date: next.date ?? new Date().toISOString(),
      locations: (next.locations ?? []).map(({ startLocationId, stopLocationId }) => ({ startLocationId, stopLocationId })),
    }),
    saved({ next }) { link(next.id, next.userId, next.locations ?? []) },
    remove({ old }) { db.run(sql`update movement set mileage = null where mileage = ${old.id}`) },
    answers(entries, { caller }) {
      const people = userNames(db, entries.map(({ userId }) => userId))
      const invoices = invoicesOver(db, caller!, 'mileage', entries.map(({ id }) => id))
      return entries.map(({ id, userId }) => ({
        owner: people.get(userId), ...invoices.get(id),
        // The rate is also the price for clients, so members who may not see invoices only get that of their own mileages.
        ...!isVisible(caller!.rights.invoices) && userId !== caller!.user && { rate: undefined },
      }))
    },
  })

  /** Links a mileage to its trips, and frees those that were removed. Refuses trips of other mileages, so that none is billed twice. */
  function link(mileage: number, user: number, links: MileageTripLink[]) {
    const ids = links.map(({ stopLocationId }) => stopLocationId)
    const free = db.all(sql`select id from movement where user = ${user} and id in (select value from json_each(${ids})) and ifnull(mileage, ${mileage}) = ${mileage}`)
    if (free.length < new Set(ids).size) throw new HttpError(400, 'tripTaken')
    db.run(sql`update movement set mileage = null where mileage = ${mileage} and id not in (select value from json_each(${ids}))`)
    db.run(sql`update movement set mileage = ${mileage} where id in (select value from json_each(${ids}))`)
  }

  route('GET mileages', 'mileages', (ctx) => {
    const { filter, ...query } = withoutEmpty(ctx.query)
    const { clientId, projectId, startDate, endDate, excludeInvoiced } = query
    return mileages.lists({ ...ctx, query }, {
      where: allOf(
        clientId && sql`clientId = ${Number(clientId)}`, projectId && onDocument(Number(projectId)),
        startDate && sql`date >= ${startDate}`, endDate && sql`date <= ${endDate}`, excludeInvoiced === 'true' && isUnbilled('mileage'),
        filter && sql`(${holds(filter)} or ${belongsTo(ctx.caller.workspace, filter)})`,
      ),
      tabs: { all: sql`1`, ...(filter || query.userIdFilter || query.groupIdFilter) && { found: sql`1` } }, order: sql`date desc, id desc`, take: 200,
    })
  })
  route('POST mileage', 'mileages', (ctx) => {
    const { user, workspace } = ctx.caller
    const { rate, ...sent } = withRate(db, ctx, user, 'defaultMileageRate')
    const unit = distanceUnit(db, user)
    const last = db.get<{ rate: number | null }>(sql`
      select rate from mileage where workspace = ${workspace} and user = ${user} and distanceUnit = ${unit} and rate order by id desc limit 1`)
    return mileages.create(ctx, { locations: [], distanceUnit: unit, ...sent, rate: rate ?? last?.rate })
  })
  mileages.routes(['GET', 'PUT', 'DELETE'])

  db.run(sql`create index if not exists mileage_project on mileage (projectId) where projectId is not null`)
}

