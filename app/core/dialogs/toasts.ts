import { h, markRaw, type Component } from 'vue'
import { on } from '../events'
import { nextLayer } from './layers'
import { pageState } from '../pageState'
import { res } from '../texts/texts'

/** The strip at the foot of the page: a lost connection, what was done, or a view that somebody shows there. */
export const toast = pageState(() => ({ lostConnection: false, notice: '', view: undefined as Component | undefined, layer: 0 }))
const nothing = { lostConnection: false, notice: '', view: undefined }

export const showToast = (view: Component) =>
  Object.assign(toast, nothing, { view: markRaw(view), layer: nextLayer() })

export const showLostConnection = () =>
  Object.assign(toast, nothing, { lostConnection: true, layer: nextLayer() })

let leaving: ReturnType<typeof setTimeout> | undefined
/** Tells what was done, for as long as it takes to read. */
export function showNotice(notice: string) {
  Object.assign(toast, nothing, { notice, layer: nextLayer() })
  // The same words again have their own time.
  clearTimeout(leaving)
  leaving = setTimeout(() => { if (toast.notice === notice) hideToast() }, 6000)
}

export const hideToast = () => Object.assign(toast, nothing)

on('storage-full', () => showToast(() => h('p', res('QV.STORAGEFULL'))))
