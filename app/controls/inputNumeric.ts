import type { ObjectDirective } from 'vue'
import { registerActiveControl, unregisterActiveControl } from '../core/activeControl'

/** <input v-input-numeric>: the calculator and the phone's number keys serve this field while it has the focus. */
export const vInputNumeric: ObjectDirective<HTMLInputElement> = {
  mounted(input) {
    const enter = () => registerActiveControl({
      $input: input,
      init: () => input.value,
      change(value) {
        input.value = String(value ?? '')
        input.dispatchEvent(new Event('input', { bubbles: true }))
        input.dispatchEvent(new Event('change', { bubbles: true }))
      },
      getInputType: () => 'numeric',
    })
    input.addEventListener('focus', enter)
    input.addEventListener('blur', unregisterActiveControl)
  },
  beforeUnmount(input) {
    if (document.activeElement === input) unregisterActiveControl()
  },
}
