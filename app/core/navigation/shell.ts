import { pageState } from '../pageState'

/** What the frame around all screens goes by. */
export const shell = pageState(() => ({
  /** The kind of page, told by its address at every change of screen. */
  fullScreen: false,
  hideLeftMenu: false,
  hideFocusDropDown: false,
  preview: false,
  iframe: false,
  silent: false,
  includeBackButton: false,

  /** Handed to the agenda and the timesheet, which clear it. */
  newEntry: false,
  openAgendaId: null as number | string | null,
  openAgendaDate: null as string | Date | null,
}))
