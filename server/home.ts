import type { House } from './createServer'

const quickActions = [
  ['new-estimate', 'new-estimate', 'ESTIMATES.NEWESTIMATE'],
  ['new-invoice', 'new-invoice', 'INVOICES.NEWINVOICE'],
  ['new-timesheet', 'new-worklog', 'TIMESHEET.NEW'],
  ['new-schedule', 'new-schedule', 'EVENT.NEW'],
  ['new-expense', 'new-expense', 'EXPENSES.NEW'],
  ['new-job', 'new-job', 'JOB.NEW'],
].map(([action, picture, titleRes]) => ({ type: 'quick-action', action, img: `assets/dashboard/${picture}.png`, titleRes }))

/** The tiles of the home screen. The application hides those whose event nobody answers. */
export function home({ route }: House) {
  const rows = [{ type: 'focus', titleRes: 'FOCUS.TITLE' }, { type: 'quick-actions', items: quickActions }]

  route('GET homecontent', 'public', () => ({ dashboard: { rows }, partial: false }))
  route('GET dashboard', 'public', ({ query }) => ({ dashboard: { rows: rows.slice(Number(query.skip) || 0) }, partial: false }))
}
