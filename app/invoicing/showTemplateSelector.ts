import type { DocumentTemplate } from '../../model/documents/documentTemplate'
import { askDialog } from '../core/dialogs/dialogs'
import { res } from '../core/texts/texts'
import ChooseTemplate from './ChooseTemplate.vue'

/** Lets the user choose the style of a document, and saves it as the style for new documents. */
export const showTemplateSelector = (template?: DocumentTemplate | null) =>
  askDialog<DocumentTemplate>(ChooseTemplate, { title: res('QV.TEMPLATESELECTOR'), wide: true, props: { template } })
