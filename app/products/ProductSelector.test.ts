// @vitest-environment jsdom
import { createApp, h } from 'vue'
import { expect, test, vi } from 'vitest'
import ProductSelector from './ProductSelector.vue'
import { productService } from './productService'

test('references are shown as names, and typed names stay as they are', async () => {
  const found: Record<string, string> = { '#12': 'Cedar post', 'Paint': 'Paint a room', '#4 rebar': '#4 rebar, 20 ft' }
  vi.spyOn(productService, 'searchProducts').mockImplementation(({ selector }) => Promise.resolve([{ label: found[selector!] }]))
  const page = document.createElement('div')
  createApp(() => h(ProductSelector, { modelValue: Object.keys(found), readOnly: true })).mount(page)
  await vi.waitFor(() => expect(page.textContent).toMatch('Cedar post'))
  expect([...page.querySelectorAll('li')].map((item) => item.textContent)).toEqual(['Cedar post', 'Paint', '#4 rebar'])
})
