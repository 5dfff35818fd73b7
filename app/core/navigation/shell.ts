import { pageState } from '../pageState'

/** The state of the frame around all screens. */
export const shell = pageState(() => ({
  /** Set by setPageKind, from the address, at every change of screen. */
  fullScreen: false,
  hideLeftMenu: false,
  hideFocusDropDown: false,
  preview: false,
  /** The server makes a PDF of the page. */
  printed: false,
  iframe: false,
  silent: false,
  includeBackButton: false,

  /** What the agenda or the timesheet shows when it opens: a new entry, or an appointment. Both clear these values then. */
  newEntry: false,
  openAgendaId: null as number | string | null,
  openAgendaDate: null as string | Date | null,
}))
