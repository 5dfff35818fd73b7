/** Data for the event that a click on a panel raises, and options for drawing the panel. */
export interface PanelOptions {
  /** Tiles stand in the middle of their row. */
  center?: boolean
  /** Tiles stand in one long row that scrolls. */
  carousel?: boolean
  /** For a promotion: its CSS classes and its second line of text. */
  classes?: string
  description?: string
  /** For a form tile: the id of its template, and whether AI generated the template. */
  projectId?: number | string
  aiGenerated?: boolean
  [more: string]: unknown
}

/** A tile of the home screen, or a row of them, as the server chose it for the user. */
export interface DashboardPanel {
  type: string
  /** Key of the title's text, used instead of `title`. */
  titleRes?: string
  title?: string
  /** The event that a click raises. */
  action?: string
  options?: PanelOptions
  img?: string
  /** Shown when `img` can't be loaded. */
  imgFallback?: string
  url?: string
  items?: DashboardPanel[]
  maxFocusItems?: number
}

export interface Dashboard { rows: DashboardPanel[] }

export interface HomeContent {
  /** HTML that replaces the application's own home screen. */
  html?: string
  dashboard?: Dashboard
  /** The server has more rows. */
  partial?: boolean
}

const quickActions = [
  ['new-estimate', 'new-estimate', 'ESTIMATES.NEWESTIMATE'],
  ['new-invoice', 'new-invoice', 'INVOICES.NEWINVOICE'],
  ['new-timesheet', 'new-worklog', 'TIMESHEET.NEW'],
  ['new-schedule', 'new-schedule', 'EVENT.NEW'],
  ['new-expense', 'new-expense', 'EXPENSES.NEW'],
  ['new-job', 'new-job', 'JOB.NEW'],
].map(([action, picture, titleRes]) => ({ type: 'quick-action', action, img: `assets/dashboard/${picture}.png`, titleRes }))

/** Tiles beside a template, which start a new estimate, invoice or job with it. */
export const asideActions = quickActions.filter(({ action }) => /estimate|invoice|job/.test(action))
  .map((tile) => ({ ...tile, action: `aside-${tile.action}` }))

/** The first rows of every home screen, shown alone until the server has answered. */
export const defaultRows: DashboardPanel[] = [{ type: 'focus', maxFocusItems: 5 }, { type: 'quick-actions', items: quickActions }]
