import { h, markRaw, type Component } from 'vue'
import { on } from '../events'
import { nextLayer } from './layers'
import { pageState } from '../pageState'
import { res } from '../texts/texts'

/** The small message at the bottom of the page: a lost connection, a notice of what was done, or a component. */
export const toast = pageState(() => ({ lostConnection: false, notice: '', view: undefined as Component | undefined, layer: 0 }))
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

on('storage-full', () => showToast(() => h('p', res('QV.STORAGEFULL'))))
