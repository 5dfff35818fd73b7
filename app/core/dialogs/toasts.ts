import { h, markRaw, type Component } from 'vue'
import { on } from '../events'
import { nextLayer } from './layers'
import { pageState } from '../pageState'
import { res } from '../texts/texts'

/** The small message at the bottom of the page: a lost connection, a notice of what was done, or a component. */
export const toast = pageState(() => ({
  lostConnection: false, notice: '', view: undefined as Component | undefined, layer: 0,
  /** Whether the user has closed the message about a lost connection. */
  knowsLoss: false,
}))
const nothing = { lostConnection: false, notice: '', view: undefined }

export const showToast = (view: Component) =>
  Object.assign(toast, nothing, { view: markRaw(view), layer: nextLayer() })

export const showLostConnection = () =>
  Object.assign(toast, nothing, { lostConnection: true, layer: nextLayer() })

let leaving: ReturnType<typeof setTimeout> | undefined
/** Shows a notice of what was done, for six seconds. */
export function showNotice(notice: string) {
  Object.assign(toast, nothing, { notice, layer: nextLayer() })
  // Showing the same notice again starts the time anew.
  clearTimeout(leaving)
  leaving = setTimeout(() => { if (toast.notice === notice) hideToast() }, 6000)
}

export const hideToast = () => Object.assign(toast, nothing)

/** For the close button. After it, a lost connection is not shown again until the next response: each search while typing would show it. */
export function closeToast() {
  if (toast.lostConnection) toast.knowsLoss = true
  hideToast()
}

on('storage-full', () => showToast(() => h('p', res('QV.STORAGEFULL'))))
