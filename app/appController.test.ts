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

test('what a client opens has no frame of the business around it, not even in the first drawing', () => {
  expect([shell.fullScreen, shell.preview]).toEqual([true, true])
})

test('a page that an editor keeps from scrolling leaves the next one free', async () => {
  broadcast('scroll-disabled', true)
  expect(document.body.style.overflow).toBe('hidden')
  await router.push('/clients')
  expect(document.body.style.overflow).toBe('')
})

test('a form that stands inside another site leads to no page but forms', async () => {
  await router.push('/form-emb/1')
  for (const path of ['/clients', '/']) await router.push(path)
  expect(router.currentRoute.value.fullPath).toBe('/form-emb/1')
  await router.push('/form-emb/2')
  expect(router.currentRoute.value.fullPath).toBe('/form-emb/2')
})

test('the page speaks the language that is stored, from the moment on', async () => {
  vi.stubGlobal('fetch', async () => Response.json({ 'QV.DELETE': 'Supprimer' }))
  authPersistence.setLang('fr')
  await vi.waitFor(() => expect([res('QV.DELETE'), document.documentElement.lang]).toEqual(['Supprimer', 'fr']))
})
