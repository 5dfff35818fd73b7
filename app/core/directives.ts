import type { ObjectDirective } from 'vue'

type Field = HTMLInputElement | HTMLTextAreaElement

/** <input v-focus-on="'email-input'"> gets the focus when focus('email-input') is called. Also works on an element around a field. */
export const vFocusOn = (element: HTMLElement, { value }: { value: string }) => { element.dataset.focusOn = value }

/** Focuses a field marked with v-focus-on. In a timeout, so that a field which is just being drawn exists by then. */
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
