// @vitest-environment jsdom
import { createApp, h, nextTick, ref, shallowRef } from 'vue'
import { expect, test, vi } from 'vitest'
import type { Tax } from '../../../model/documents/tax'
import TaxEdit from './TaxEdit.vue'

// The steps share one mounted form and one `tax`, so each expectation builds on the clicks before
// it.
test('without a tax record, the first change creates and emits one', async () => {
  const tax = ref<Tax | null>()
  // Replacing this object renders the same form again with other options, as the last step does.
  const props = shallowRef({})
  const changed = vi.fn()
  const place = document.createElement('div')
  createApp(() => h(TaxEdit, { 'model': tax.value, 'onUpdate:model': (made) => { tax.value = made }, 'onChange': changed, ...props.value })).mount(place)

  const press = async (selector: string) => {
    place.querySelector<HTMLButtonElement>(selector)!.click()
    await nextTick()
  }
  await press('.bd-btn-dashed')
  // Adding the first detail emits the new record through `update:model` but doesn't count as a
  // change yet.
  expect([tax.value, changed.mock.calls.length]).toEqual([{ details: [{ enable: true }] }, 0])

  const markup = place.querySelector('input')!
  markup.value = '12.50'
  markup.dispatchEvent(new Event('input', { bubbles: true }))
  await press('.choice button:last-child')
  await press('.heading button:last-child')
  expect(tax.value).toEqual({ markup: 12.5, markupMode: 1, details: [{ enable: false }] })
  // One change each for the typed markup, the chosen mode and the switched detail.
  expect(changed).toHaveBeenCalledTimes(3)

  // A maximum of 0 has to win over `creditCardEnabled`: the last button is pressed although the
  // record says enabled, and it can't be clicked.
  Object.assign(tax.value!, { creditCardPaymentConnected: true, creditCardEnabled: true, creditCardMax: 0 })
  await nextTick()
  const deny = place.querySelector<HTMLButtonElement>('.pays button:last-child')!
  expect([deny.ariaPressed ?? deny.getAttribute('aria-pressed'), deny.disabled]).toEqual(['true', true])
  props.value = { hideCreditCardOptions: true }
  await nextTick()
  expect(place.querySelector('.pays')).toBe(null)
})
