import { isVisible } from '../../model/accessRights'
import type { ReportKind } from '../../model/reports/reports'
import { distanceUnit } from '../auth/user'
import { dayIn } from '../core/days'
import type { Server } from '../core/server'
import { forbidden, notFound } from '../core/httpError'
import { fileOf } from '../reports/fileOf'
import { reportFilter } from '../reports/period'
import { reportKinds, reportKindsOf, type LineKind } from '../reports/reportKinds'
import { clientList } from './clientList'

/** Export files that have only some kinds of lines of the detailed report. */
const parts: Partial<Record<string, LineKind[]>> = { transaction: ['income', 'expense'], invoice: ['invoice'] }

/** Adds the route for reports as CSV files. Without a filter, a file has everything, and that of clients is the list of all clients. */
export function exports(server: Server) {
  const { route, db } = server
  const { linesOf } = reportKindsOf(server)

  route('GET export/:kind/:file', 'user', async (ctx, reply) => {
    const { params: { kind, file }, language, caller } = ctx
    if (file !== `${kind}.csv` || !(kind in parts || reportKinds.includes(kind as ReportKind))) throw notFound()
    const { timeZone, from, to, clientId } = reportFilter(db, ctx)
    const isWhole = !from && !to && !clientId
    const isList = kind === 'client' && isWhole
    if (!isVisible(caller.rights[isList ? 'clients' : 'reports'])) throw forbidden()

    async function report() {
      const only = parts[kind]
      const report = only ? 'detailed' : kind as ReportKind
      const lines = await linesOf(ctx, report, { isWhole, only })
      return fileOf(report, lines, { language, unit: distanceUnit(db, caller.user), timeZone })
    }
    const content = isList ? await clientList(server, ctx) : await report()
    const name = `${kind}-${dayIn(new Date(), timeZone)}.csv`
    return reply.type('text/csv; charset=utf-8').header('x-filename', name).send(content)
  })
}
