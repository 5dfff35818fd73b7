import type { ObjectDirective } from 'vue'
import { registerActiveControl, unregisterActiveControl, type ActiveControl } from '../../core/device/activeControl'

type Field = HTMLInputElement | HTMLTextAreaElement

/** Lets the calculator fill a field, as if its result had been typed. */
export const fillable = (field: Field): ActiveControl => ({
  $input: field,
  init: () => field.value,
  change(value) {
    field.value = String(value ?? '')
    field.dispatchEvent(new Event('input', { bubbles: true }))
    field.dispatchEvent(new Event('change', { bubbles: true }))
  },
})

/**
 * <input v-input-numeric="{ init: () => text }">: while the field has the focus, the calculator can fill it, and the phone app shows number
 * keys. The calculator begins with the result of `init`: the field itself may contain a comma, which is no decimal sign there.
 */
export const vInputNumeric: ObjectDirective<HTMLInputElement, Pick<ActiveControl, 'init' | 'getNumberUnit'>> = {
  mounted(input, { value }) {
    const getInputType = () => (input.inputMode === 'decimal' ? 'decimal' : 'numeric')
    input.addEventListener('focus', () => registerActiveControl({ ...fillable(input), ...value, getInputType }))
    input.addEventListener('blur', unregisterActiveControl)
  },
  beforeUnmount(input) {
    if (document.activeElement === input) unregisterActiveControl()
  },
}
