import { isVisible } from '../../model/accessRights'
import type { ReportKind } from '../../model/reports/reports'
import { distanceUnit } from '../auth/user'
import { dayIn } from '../core/days'
import type { House } from '../core/house'
import { forbidden, notFound } from '../core/refusal'
import { fileOf } from '../reports/fileOf'
import { reportFilter } from '../reports/period'
import { reportKinds, reportKindsOf, type LineKind } from '../reports/reportKinds'
import { clientList } from './clientList'

/** Export files that have only some kinds of lines of the detailed report. */
const parts: Partial<Record<string, LineKind[]>> = { transaction: ['income', 'expense'], invoice: ['invoice'] }

/** Adds the route for reports as CSV files. Without a filter, a file has everything, and that of clients is the list of all clients. */
export function exports(house: House) {
  const { route, db } = house
  const { linesOf } = reportKindsOf(house)

  route('GET export/:kind/:file', 'user', async (ask, reply) => {
    const { params: { kind, file }, language, caller } = ask
    if (file !== `${kind}.csv` || !(kind in parts || reportKinds.includes(kind as ReportKind))) throw notFound()
    const { timeZone, from, to, clientId } = reportFilter(db, ask)
    const isWhole = !from && !to && !clientId
    const isList = kind === 'client' && isWhole
    if (!isVisible(caller.rights[isList ? 'clients' : 'reports'])) throw forbidden()

    async function report() {
      const only = parts[kind]
      const report = only ? 'detailed' : kind as ReportKind
      const lines = await linesOf(ask, report, { isWhole, only })
      return fileOf(report, lines, { language, unit: distanceUnit(db, caller.user), timeZone })
    }
    const content = isList ? await clientList(house, ask) : await report()
    const name = `${kind}-${dayIn(new Date(), timeZone)}.csv`
    return reply.type('text/csv; charset=utf-8').header('x-filename', name).send(content)
  })
}
