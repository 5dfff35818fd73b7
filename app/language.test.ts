// @vitest-environment jsdom
import { expect, test, vi } from 'vitest'
import { nextTick } from 'vue'
import { authPersistence } from './core/device/authPersistence'
import { followLanguage } from './language'

test.each([
  ['a member', 'en', ['/estimates', '/fr/bid-response/1']], ['a member', 'fr', ['/fr/estimates', '/en/bid-response/1']],
  ['a visitor', 'fr', ['/', '/fr/estimates']], ['a client', 'en', ['/fr/estimate-preview/1', '/en/estimate-preview/2']],
])('%s reads in the language "%s" after opening %s', async (who, language, paths) => {
  vi.stubGlobal('fetch', async () => Response.json({}))
  localStorage.clear()
  authPersistence.forgetMemory()
  for (const path of paths) {
    history.replaceState(null, '', path)
    followLanguage()
    // Members sign in after the page has started.
    if (who === 'a member') authPersistence.setUserName('Ann')
    await nextTick()
  }
  expect(authPersistence.getLang()).toBe(language)
})
