/** What a click on a panel carries to its event, and how the panel is drawn. */
export interface PanelOptions {
  /** Tiles stand in the middle of their row. */
  center?: boolean
  /** Tiles stand in one long row that scrolls. */
  carousel?: boolean
  /** Of a promotion: its classes and its second line. */
  classes?: string
  description?: string
  /** The template behind a form tile, and whether a machine wrote it. */
  projectId?: number | string
  aiGenerated?: boolean
  [more: string]: unknown
}

/** A tile of the home screen, or a row of them, as the server chose it for the user. */
export interface DashboardPanel {
  type: string
  /** The key of a text; it wins over `title`. */
  titleRes?: string
  title?: string
  /** The event that a click raises. */
  action?: string
  options?: PanelOptions
  img?: string
  /** Stands in for `img` where that can't be loaded. */
  imgFallback?: string
  url?: string
  items?: DashboardPanel[]
  maxFocusItems?: number
}

export interface Dashboard { rows: DashboardPanel[] }

export interface HomeContent {
  /** Markup in place of what the application shows by itself. */
  html?: string
  dashboard?: Dashboard
  /** More rows can be had. */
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

/** The documents that a template can begin. */
export const asideActions = quickActions.filter(({ action }) => /estimate|invoice|job/.test(action))
  .map((tile) => ({ ...tile, action: `aside-${tile.action}` }))

/** What everybody gets whom nobody chose anything for. */
export const defaultRows: DashboardPanel[] = [{ type: 'focus', maxFocusItems: 5 }, { type: 'quick-actions', items: quickActions }]
