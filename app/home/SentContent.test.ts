// @vitest-environment jsdom
import { createApp, h, nextTick } from 'vue'
import { expect, test, vi } from 'vitest'
import { on } from '../core/events'
import { http } from '../core/http/http'
import './FormTile.vue' // Loaded in advance, so that a slow machine doesn't matter.
import { home } from './homeContent'
import { SentContent } from './SentContent'

function show(html: string) {
  const page = document.createElement('div')
  createApp(() => h(SentContent, { html })).mount(page)
  return page
}

test('content from the server can contain our components, and its tiles are shown only if their event has a listener', async () => {
  const tile = (title: string, action: string) => ({ type: 'promotion', title, action, options: { from: 'home' } })
  home.rows = [{ type: 'promotions', items: [tile('Bids', 'new-bid-response'), tile('Templates', 'open-form')] }]
  const opened = vi.fn()
  on('open-form' as never, opened)

  const page = show('<h2 onclick="steal()">Spring</h2><dashboard-view-wrapper-directive model="vm.dashboard">{{ steal() }}</dashboard-view-wrapper-directive>')
  expect(page.querySelector('h2')!.outerHTML).toBe('<h2>Spring</h2>')
  expect([...page.querySelectorAll('button')].map((button) => button.textContent)).toEqual(['Templates'])
  page.querySelector('button')!.click()
  expect(opened).toHaveBeenCalledWith({ from: 'home' })

  on('new-bid-response' as never, vi.fn())
  await nextTick()
  expect(page.querySelectorAll('button').length).toBe(2)
})

test('a template without its picture shows its lines, otherwise another picture, otherwise an icon', async () => {
  vi.spyOn(http, 'get').mockResolvedValue({ items: [{ quantity: 2 }] })
  on('open-form' as never, vi.fn())
  home.rows = [{ type: 'forms', items: [
    { type: 'form', title: 'Deck', action: 'open-form', img: 'deck.png', imgFallback: 'wood.png', options: { projectId: 4 } },
  ] }]
  const page = show('<dashboard-view-wrapper-directive></dashboard-view-wrapper-directive>')
  const picture = () => page.querySelector('img')?.getAttribute('src')

  await vi.waitFor(() => expect(picture()).toBe('deck.png'))
  page.querySelector('img')!.dispatchEvent(new Event('error'))
  await vi.waitFor(() => expect(picture()).toBe('wood.png'))
  expect(http.get).toHaveBeenCalledWith('templatepreview/4')
  page.querySelector('img')!.dispatchEvent(new Event('error'))
  await vi.waitFor(() => expect(page.querySelector('use')!.getAttribute('href')).toContain('#forms'))
})
