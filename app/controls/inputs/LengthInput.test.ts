// @vitest-environment jsdom
import { createApp, h, nextTick, ref, type Component } from 'vue'
import { expect, test, vi } from 'vitest'
import { getActiveControl, getKeyboardExtra, registerActiveControl } from '../../core/device/activeControl'
import LengthInput from './LengthInput.vue'
import Rule from './Rule.vue'

/**
 * Mounts a control in the document, because an element outside of it can't get the focus. The
 * returned type() focuses the field and replaces its whole text.
 */
function show(control: Component, start: number, props: object) {
  const value = ref(start)
  const place = document.body.appendChild(document.createElement('div'))
  createApp(() => h(control, { 'modelValue': value.value, 'onUpdate:modelValue': (given: number) => { value.value = given }, ...props })).mount(place)
  const field = place.querySelector('input')!
  async function type(text: string) {
    field.focus()
    field.value = text
    field.dispatchEvent(new Event('input'))
    await nextTick()
  }
  return { value, field, type }
}

// Values are in metres: 5' 6 1/2" is 66.5 inches, and 66.5 × 0.0254 = 1.6891. Text without a
// number gives 0, but the impossible fraction 5/0 keeps the initial 1.6764. 5' 6 1/32 is stored
// with five decimals and stays as typed. The area is 12.5 × 10.33333 = 129.16667 square feet,
// about 12 square metres.
test.each<[string, object, number, string]>([
  ["5' 6 1/2", {}, 1.6891, '5\' 6 1/2"'],
  ['5 8', {}, 1.7272, '5\' 8"'],
  ['abc', {}, 0, "0'"],
  ['5/0', {}, 1.6764, '5\' 6"'],
  ["5' 6 1/32", {}, 1.67719, "5' 6 1/32"],
  ["12' 6\" * 10' 4\"", { category: 'area', unit: 'ft2' }, 11.99998, '129.16667'],
])('%s typed with the props %o sets the value %d; without the focus, the field shows %s', async (text, props, kept, shown) => {
  const { value, field, type } = show(LengthInput, 1.6764, props)
  await type(text)
  // With the focus, the typed text has to stay untouched, although the value may already have
  // changed.
  expect(field.value).toBe(text)
  field.blur()
  await nextTick()
  expect([value.value, field.value]).toEqual([kept, shown])
  // If the text changed at the next focus, its selection would be lost, and typing would not replace it.
  field.focus()
  await nextTick()
  expect(field.value).toBe(shown)
})

test('a result of the calculator is converted like a typed length', async () => {
  const { value, field } = show(LengthInput, 1, {})
  field.focus()
  // In this field, the plain number 5.5 means feet: 5.5 × 0.3048 = 1.6764.
  getActiveControl()!.change!(5.5)
  await nextTick()
  expect([value.value, field.value]).toEqual([1.6764, '5\' 6"'])
})

test('calculator and keyboard bar are not available for a read-only length', () => {
  show(LengthInput, 1, { readonly: true }).field.focus()
  expect([getActiveControl(), getKeyboardExtra()]).toEqual([undefined, undefined])
})

test('a caller can register another control for the calculator when the field gets the focus', () => {
  const own = { init: () => 1, change() {} }
  // The field registers a control of its own at focus. The caller's has to be the one that
  // remains.
  const { field } = show(LengthInput, 1, { onFocus: () => registerActiveControl(own) })
  field.focus()
  expect(getActiveControl()).toBe(own)
})

test('a length is limited to its minimum and maximum, which the field shows when it loses the focus', async () => {
  const change = vi.fn()
  const { value, field, type } = show(Rule, 1, { onChange: change, maxLength: 2 })
  // Below the minimum of 0, so the value becomes 0 and not -2.
  await type('-2')
  field.blur()
  await nextTick()
  expect([value.value, field.value]).toEqual([0, "0'"])
  await type('3m')
  // The second change is reported as 2 instead of 3 while the field still has the focus. The blur
  // before it added no further change.
  expect(change.mock.calls).toEqual([[0], [2]])
})
