// @vitest-environment jsdom
import { expect, test, vi } from 'vitest'
import { authPersistence } from './core/authPersistence'
import { http } from './core/http'
import { sendLanding } from './landing'

test('the server hears where a visitor came from once, and again when that changes', async () => {
  authPersistence.setGuestAuth('g1')
  const post = vi.spyOn(http, 'post').mockResolvedValue(undefined)
  for (const query of [{}, {}, { landing: 'roof' }, { landing: 'roof', trade: 'deck' }, { landing: 'roof', trade: 'deck' }]) await sendLanding(query)
  expect(post.mock.calls.map(([, , query]) => query)).toEqual([
    { landing: 'web', trade: null, url: location.href },
    { landing: 'roof', trade: null, url: location.href },
    { landing: 'roof', trade: 'deck', url: location.href },
  ])
})
