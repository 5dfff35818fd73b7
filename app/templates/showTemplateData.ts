import { h } from 'vue'
import { buildData } from '../../model/forms/formData'
import type { FormElement } from '../../model/forms/formElement'
import { closeFooter } from '../core/dialogs/closeFooter'
import { showDialog } from '../core/dialogs/dialogs'
import { res } from '../core/texts/texts'
import FormData from './FormData.vue'

/** Shows what the script of a template reads. */
export function showTemplateData(design?: FormElement | null) {
  showDialog({ title: res('FORM.DATA'), medium: true, content: () => h(FormData, { model: buildData(design) }), footer: closeFooter() })
}
