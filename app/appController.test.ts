// @vitest-environment jsdom
import { expect, test, vi } from 'vitest'
import { startApp } from './appController'
import { router } from './core/router'

test('a form that stands inside another site leads to no page but forms', async () => {
  vi.stubGlobal('fetch', () => Promise.reject(new Error('no server')))
  for (const path of ['/form-emb/:id', '/clients']) router.addRoute({ path, component: {} })
  startApp()
  await router.push('/form-emb/1')
  for (const path of ['/clients', '/']) await router.push(path)
  expect(router.currentRoute.value.fullPath).toBe('/form-emb/1')
  await router.push('/form-emb/2')
  expect(router.currentRoute.value.fullPath).toBe('/form-emb/2')
})
