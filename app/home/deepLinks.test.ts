// @vitest-environment jsdom
import { afterEach, expect, test, vi } from 'vitest'
import { authPersistence } from '../core/device/authPersistence'
import { on } from '../core/events'
import { http } from '../core/http/http'
import { router } from '../core/navigation/router'
import { openDeepLinks } from './deepLinks'

vi.mock('./HomeScreen.vue', () => ({ default: {} }))
for (const path of ['/agenda', '/client-feed/:id', '/estimate/:id', '/lead-preview/:id']) router.addRoute({ path, component: {} })

const raised = vi.fn()
on('show-create-account', (request) => raised('show-create-account', request))
on('show-log-in', (request) => raised('show-log-in', request))
on('chat' as never, (request) => raised('chat', request))

vi.spyOn(http, 'get').mockResolvedValue({ items: [{ focusType: 'feed-msg', id: 4, clientId: 12 }] })
vi.spyOn(http, 'put').mockResolvedValue(undefined)

afterEach(() => {
  authPersistence.setUserName(null)
  raised.mockReset()
})

async function follow(query: string, taken?: Record<string, string>) {
  window.takenFromAddress = taken
  await router.push(`/?${query}`)
  const leadsToAccount = openDeepLinks()
  await new Promise((resolve) => setTimeout(resolve, 20))
  return { leadsToAccount, address: router.currentRoute.value.fullPath }
}

test.each([
  ['openEventType=0&openFeedClientId=7&openUserId=2', '/client-feed/7'],
  ['openEventType=30&openProjectId=9&landing=roof', '/lead-preview/9?landing=roof'],
  ['openEventType=20&openProjectId=9', '/estimate/9'],
  ['openEventType=20', '/'],
  ['focusType=feed-msg&focusId=4', '/client-feed/12'],
  ['focusType=feed-msg', '/?focusType=feed-msg'],
  ['agendaId=3&agendaDate=2026-10-15', '/agenda'],
  ['godmode=1', '/'],
])('%s leads to %s', async (query, address) => {
  expect(await follow(query)).toEqual({ leadsToAccount: false, address })
})

test('an invitation opens the form for a new account, but not for signed-in users', async () => {
  const invitation = 'createAccount=maya@example.com'
  expect(await follow(invitation)).toEqual({ leadsToAccount: true, address: '/' })
  authPersistence.setUserName('maya')
  expect(await follow(invitation)).toEqual({ leadsToAccount: true, address: '/' })
  expect(raised.mock.calls).toEqual([['show-create-account', { email: 'maya@example.com', fromInvite: true }]])
})

test('a password from the address is used only once', async () => {
  const taken = { autoSignIn: 'maya@example.com', password: 'Ladder-and-brush-7' }
  expect(await follow('', taken)).toEqual({ leadsToAccount: true, address: '/' })
  expect(openDeepLinks()).toBe(false)
  expect(raised.mock.calls).toEqual([['show-log-in', { auto: false, email: taken.autoSignIn, password: taken.password }]])
})

test('a push message opens its conversation', async () => {
  await follow('openEventType=0&openUserId=2&openChannelId=5')
  expect(raised.mock.calls).toEqual([['chat', { userId: '2', channelId: '5' }]])
})
