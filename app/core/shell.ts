import type { Component } from 'vue'
import { pageState } from './pageState'
import type { TextKey } from './texts'

/** What a screen says about its frame. */
export interface AppBar {
  /** Shows a back arrow in place of the menu button. */
  back?: () => void
  /** When it changes, the back arrow comes to the top of the back stack again. */
  backUniqueId?: unknown
  preBack?: () => void
  postBack?: () => void
  title?: TextKey
  /** The title of a screen that names its record. */
  titleLong?: () => string
}

/** What the frame around all screens shows: who is here, which page this is, what is open. */
export const shell = pageState(() => ({
  userName: null as string | null,
  email: null as string | null,
  provider: null as string | null,
  fullUserName: null as string | null,

  appBar: {} as AppBar,
  /** Replaces the bar's title and buttons: a screen's own bar. */
  appBarView: undefined as Component | undefined,

  isLeftMenuOpen: false,
  isTinyScreen: false,
  scrollDisabled: false,
  hasChatMessages: false,
  isCalcOpen: false,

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
