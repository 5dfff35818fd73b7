// @vitest-environment jsdom
import { createApp, h, nextTick, ref, type Component } from 'vue'
import { expect, test } from 'vitest'
import { getActiveControl } from '../../core/device/activeControl'
import { language } from '../../core/texts/texts'
import NumericInput from './NumericInput.vue'

/** Types into an empty field. Returns its value, the text with which the calculator begins, and whether the field has refused something. */
async function after(keys: string, props: object) {
  const value = ref<number | null>(null)
  const place = document.body.appendChild(document.createElement('div'))
  const update = (given: number | null) => { value.value = given }
  createApp(() => h(NumericInput as Component, { 'modelValue': value.value, 'onUpdate:modelValue': update, ...props })).mount(place)
  const field = place.querySelector('input')!
  field.focus()
  for (const data of keys) {
    // dispatchEvent() returns false if the field has cancelled the event, and then the key is left
    // out, as a browser would do. Scripted events insert no text, so the next line adds the
    // accepted key itself.
    if (!field.dispatchEvent(new InputEvent('beforeinput', { data, cancelable: true }))) continue
    field.value += data
    field.dispatchEvent(new InputEvent('input', { data, inputType: 'insertText' }))
  }
  await nextTick()
  // Has to be read before the blur, which ends the field's registration for the calculator.
  const start = getActiveControl()!.init!()
  field.blur()
  await nextTick()
  return [value.value, start, field.getAttribute('aria-invalid') === 'true']
}

// In 2.125,5 the comma shows that the point separated thousands: 2125.5. With two decimals, the 5
// of 12.345 is refused and marks the field as invalid. The superfluous signs in the second group
// leave no such mark.
test.each<[string, object, number, boolean?]>([
  ['12,75', {}, 12.75], ['1 250,5', {}, 1250.5], ['2.125,5', {}, 2125.5], ['9,975', { percent: true }, 9.975], ['12.345', { max: '999.99' }, 12.34, true],
  // Signs that are typed by mistake
  ['2.125.', {}, 2.125], ['12,,75', {}, 12.75], ['9,975,', { percent: true }, 9.975], ['12 ', {}, 12],
])('%s typed with the props %o is %d', async (keys, props, value, isRefused = false) => {
  // What is typed key by key has to mean the same in both languages.
  for (const one of ['en', 'fr'] as const) {
    language.value = one
    expect(await after(keys, props), one).toEqual([value, String(value), isRefused])
  }
})
