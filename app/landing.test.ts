// @vitest-environment jsdom
import { expect, test, vi } from 'vitest'
import type { LocationQuery } from 'vue-router'
import { authPersistence } from './core/device/authPersistence'
import { http } from './core/http/http'
import { sendLanding } from './landing'

test('the origin of a visitor is sent to the server once, and again if it changes', async () => {
  authPersistence.setGuestAuth('g1')
  const post = vi.spyOn(http, 'post').mockResolvedValue(undefined)
  const roofer = { landing: 'roof', trade: 'deck' }
  const visits: LocationQuery[] = [{}, {}, { landing: 'roof' }, roofer, roofer]
  for (const query of visits) await sendLanding(query)
  expect(post.mock.calls.map(([, , query]) => query)).toEqual([
    { landing: 'web', trade: null, url: location.href },
    { landing: 'roof', trade: null, url: location.href },
    { landing: 'roof', trade: 'deck', url: location.href },
  ])
})
