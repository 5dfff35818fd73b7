// @vitest-environment jsdom
import { createApp, h, nextTick, reactive } from 'vue'
import { expect, test } from 'vitest'
import UserEdit from './UserEdit.vue'

test('the form requires a valid user name and phone number, and can copy the whole address of the business', async () => {
  const user = reactive({ displayName: 'maya', phoneNumber: '', addressLine1: '41 Alder Street', addressLine2: 'Stairwell C' })
  // Both start as false, so the first expectation only holds if the form itself reports true for
  // both once it is mounted.
  const form = reactive({ canSave: false, pristine: false })
  const place = document.createElement('div')
  createApp(() => h(UserEdit, {
    'model': user,
    'business': { addressLine1: '1200 Main Street', city: 'Springfield', state: 'IL' },
    ...form,
    'onUpdate:canSave': (valid) => { form.canSave = !!valid },
    'onUpdate:pristine': (untouched) => { form.pristine = !!untouched },
  })).mount(place)
  await nextTick()
  expect(form).toEqual({ canSave: true, pristine: true })

  // Returns `canSave` as it is after the form has handled the text, so each call below is one
  // check of validity.
  async function type(selector: string, text: string) {
    const field = place.querySelector<HTMLInputElement>(selector)!
    field.value = text
    field.dispatchEvent(new Event('input', { bubbles: true }))
    await nextTick()
    return form.canSave
  }
  // The space makes this name invalid. Letters of both cases, digits, underscore, hyphen and point
  // are accepted below.
  expect(await type('[required]', 'maya k')).toBe(false)
  expect(form.pristine).toBe(false)
  expect(await type('[required]', '')).toBe(false)
  expect(await type('[required]', 'Maya_k-2.0')).toBe(true)
  expect(await type('[type=tel]', '555x')).toBe(false)
  expect(await type('[type=tel]', '+1 (613) 555-0100')).toBe(true)

  // Typing has already cleared this flag. It is set again to show that copying the address clears
  // it too.
  form.pristine = true
  await nextTick()
  place.querySelector('button')!.click()
  // The business has no second line and no zip code. Both must become null, or "Stairwell C" would
  // stay under the new street.
  expect(user).toMatchObject({ addressLine1: '1200 Main Street', addressLine2: null, city: 'Springfield', state: 'IL', zipCode: null })
  expect(form.pristine).toBe(false)
})
