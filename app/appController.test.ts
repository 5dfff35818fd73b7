// @vitest-environment jsdom
import { beforeAll, expect, test, vi } from 'vitest'
import { startApp } from './appController'
import { authPersistence } from './core/device/authPersistence'
import { broadcast } from './core/events'
import { router } from './core/navigation/router'
import { shell } from './core/navigation/shell'
import { res } from './core/texts/texts'

beforeAll(() => {
  vi.stubGlobal('fetch', () => Promise.reject(new Error('no server')))
  for (const path of ['/clients', '/form-emb/:id']) router.addRoute({ path, component: {} })
  history.replaceState(null, '', '/estimate-preview/1')
  startApp()
})

test('a page for clients has no app bar and no menu, not even at the first rendering', () => {
  expect([shell.fullScreen, shell.preview]).toEqual([true, true])
})

test('after an editor has disabled scrolling, the next screen can scroll again', async () => {
  broadcast('scroll-disabled', true)
  expect(document.body.style.overflow).toBe('hidden')
  await router.push('/clients')
  expect(document.body.style.overflow).toBe('')
})

test('a form embedded in another website can only open other forms', async () => {
  await router.push('/form-emb/1')
  for (const path of ['/clients', '/']) await router.push(path)
  expect(router.currentRoute.value.fullPath).toBe('/form-emb/1')
  await router.push('/form-emb/2')
  expect(router.currentRoute.value.fullPath).toBe('/form-emb/2')
})

test('a newly stored language is shown at once', async () => {
  vi.stubGlobal('fetch', async () => Response.json({ 'QV.DELETE': 'Supprimer' }))
  authPersistence.setLang('fr')
  await vi.waitFor(() => expect([res('QV.DELETE'), document.documentElement.lang]).toEqual(['Supprimer', 'fr']))
})
