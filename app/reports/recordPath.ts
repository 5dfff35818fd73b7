import type { ReportLine } from '../../model/reports/reports'

const screens: Record<string, string> = {
  client: 'client', expense: 'expense', invoice: 'invoice', worklog: 'timesheet', timesheet: 'timesheet', income: 'income', mileage: 'mileage',
  estimate: 'estimate',
}

/** What a press on a cell of a report opens: the client or project that it names, else the record of its line. */
export function recordPath(kind: string, line: ReportLine, cell?: string) {
  if (cell === 'clientName' && (line.clientId || kind === 'client')) return `client/${line.clientId ?? line.id}`
  if (cell === 'projectName' && line.projectId) return `project/${line.projectId}`
  return kind in screens ? `${screens[kind]}/${line.id}` : undefined
}
