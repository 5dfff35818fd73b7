import { h, markRaw, type Component } from 'vue'
import { on } from '../events'
import { nextLayer } from './layers'
import { pageState } from '../pageState'
import { res } from '../texts/texts'

/** The strip at the foot of the page: a lost connection, or a view that somebody shows there. */
export const toast = pageState(() => ({ lostConnection: false, view: undefined as Component | undefined, layer: 0 }))

export const showToast = (view: Component) =>
  Object.assign(toast, { lostConnection: false, view: markRaw(view), layer: nextLayer() })

export const showLostConnection = () =>
  Object.assign(toast, { lostConnection: true, view: undefined, layer: nextLayer() })

export const hideToast = () => Object.assign(toast, { lostConnection: false, view: undefined })

on('storage-full', () => showToast(() => h('p', res('QV.STORAGEFULL'))))
