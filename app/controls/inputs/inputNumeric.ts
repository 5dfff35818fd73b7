import type { ObjectDirective } from 'vue'
import { registerActiveControl, unregisterActiveControl, type ActiveControl } from '../../core/device/activeControl'

type Field = HTMLInputElement | HTMLTextAreaElement

/** A field as the calculator fills it: as if its text had been typed. */
export const fillable = (field: Field): ActiveControl => ({
  $input: field,
  init: () => field.value,
  change(value) {
    field.value = String(value ?? '')
    field.dispatchEvent(new Event('input', { bubbles: true }))
    field.dispatchEvent(new Event('change', { bubbles: true }))
  },
})

/** <input v-input-numeric>: the calculator and the phone's number keys serve this field while it has the focus. */
export const vInputNumeric: ObjectDirective<HTMLInputElement> = {
  mounted(input) {
    const getInputType = () => (input.inputMode === 'decimal' ? 'decimal' : 'numeric')
    input.addEventListener('focus', () => registerActiveControl({ ...fillable(input), getInputType }))
    input.addEventListener('blur', unregisterActiveControl)
  },
  beforeUnmount(input) {
    if (document.activeElement === input) unregisterActiveControl()
  },
}
