import { pageState } from '../core/pageState'

const state = pageState(() => ({ isPrinting: false }))

/** On paper a document stands as its readers see it, also when it is printed while it is written. */
export const isPrinting = () => state.isPrinting

globalThis.addEventListener?.('beforeprint', () => { state.isPrinting = true })
globalThis.addEventListener?.('afterprint', () => { state.isPrinting = false })
