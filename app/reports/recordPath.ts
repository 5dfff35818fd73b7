import type { ReportLine } from '../../model/reports/reports'

const screens: Record<string, string> = {
  client: 'client', expense: 'expense', invoice: 'invoice', worklog: 'timesheet', timesheet: 'timesheet', income: 'income', mileage: 'mileage',
  estimate: 'estimate',
}

/** Returns the address that a click on a cell opens: the client or project named there, otherwise the record of the line. */
export function recordPath(kind: string, line: ReportLine, cell?: string) {
  if (cell === 'clientName' && (line.clientId || kind === 'client')) return `client/${line.clientId ?? line.id}`
  if (cell === 'projectName' && line.projectId) return `project/${line.projectId}`
  return kind in screens ? `${screens[kind]}/${line.id}` : undefined
}
