import { shell } from '../core/navigation/shell'

// What the business sees of its estimates and invoices, and their clients don't: it is on its way while the document is.
export const loadBar = () => import('./DocumentBar.vue')
export const loadLines = () => import('../documents/lines/ItemList.vue')

export function fetchOwnerParts() {
  // Without a connection they are asked for again where they are drawn.
  if (!shell.preview) for (const load of [loadBar, loadLines]) load().catch(() => {})
}
