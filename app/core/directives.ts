import type { ObjectDirective } from 'vue'

type Field = HTMLInputElement | HTMLTextAreaElement

/** <input v-focus-on="'email-input'"> takes the focus at focus('email-input'); around a field, the field does. */
export const vFocusOn = (element: HTMLElement, { value }: { value: string }) => { element.dataset.focusOn = value }

/** Waits for what is being drawn. */
export const focus = (name: string) => setTimeout(() => {
  const marked = `[data-focus-on="${name}"]`
  const field = document.querySelector<Field>(`:is(input, textarea)${marked}, ${marked} input`)
  field?.focus()
  field?.select()
})

/** <input v-select-on-click>: a click selects the whole text, ready to be replaced. */
export const vSelectOnClick: ObjectDirective<Field> = {
  mounted: (field) => field.addEventListener('click', () => field.select()),
}
