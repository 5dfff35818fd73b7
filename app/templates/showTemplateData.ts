import { buildData } from '../../model/forms/formData'
import type { FormElement } from '../../model/forms/formElement'
import { askDialog } from '../core/dialogs/dialogs'
import { res } from '../core/texts/texts'
import FormData from './FormData.vue'

/** Shows the data that a template's script can read. The `tabindex` lets the keyboard scroll it. */
export const showTemplateData = (design?: FormElement | null) =>
  askDialog(FormData, { title: res('FORM.DATA'), medium: true, closeLabel: 'QV.CLOSE', props: { model: buildData(design), tabindex: 0 } })
