import { onScopeDispose } from 'vue'
import { res, type TextKey } from '../core/texts/texts'
import type { DocumentRecords } from './documentRecords'

/** While printing, names the page after its document: for the name of the PDF file, and for the footer from the second page on. */
export function namePaper(view: Pick<DocumentRecords, 'project' | 'showroom'>, kind: TextKey) {
  let title: string | undefined
  function name() {
    const { project, showroom } = view
    title ??= document.title
    document.title = [`${project?.customType || res(kind)} ${project?.name ?? ''}`.trim(), showroom?.name].filter(Boolean).join(', ')
    document.documentElement.style.setProperty('--paper-name', JSON.stringify(document.title))
  }
  function giveBack() {
    document.title = title ?? document.title
    title = undefined
  }
  addEventListener('beforeprint', name)
  addEventListener('afterprint', giveBack)
  onScopeDispose(() => {
    removeEventListener('beforeprint', name)
    removeEventListener('afterprint', giveBack)
  })
}
