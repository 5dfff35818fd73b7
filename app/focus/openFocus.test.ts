import { beforeEach, expect, test, vi } from 'vitest'
import type { FocusItem } from '../../model/focus'
import { authPersistence } from '../core/device/authPersistence'
import { on, type Events } from '../core/events'
import { router } from '../core/navigation/router'
import { shell } from '../core/navigation/shell'
import { focusService } from './focusService'
import { canOpenFocus, openAgenda, openFocus, openFocusFromType } from './openFocus'

vi.mock('../home/HomeScreen.vue', () => ({ default: {} }))
for (const path of ['/client-feed/:id', '/lead-preview/:id', '/job/:id', '/invoice/:id', '/agenda', '/settings/:tab/:sub?', '/clients']) {
  router.addRoute({ path, component: {} })
}
const address = () => router.currentRoute.value.fullPath
const putFocus = vi.spyOn(focusService, 'putFocus')

beforeEach(async () => {
  putFocus.mockReset().mockRejectedValue({ status: 500 })
  await router.push('/')
})

test.each<[string, Partial<FocusItem>, string]>([
  ['feed-msg-error', { clientId: 4 }, '/client-feed/4'],
  ['project-status-focus', { type: 'request', projectId: 5 }, '/lead-preview/5'],
  ['project-status-focus', { type: 'job', projectId: 5 }, '/job/5'],
  ['agenda-event', { id: 7, projectId: 5, bindToProject: true }, '/job/5'],
  ['overdue-event', { projectId: 5 }, '/invoice/5'],
  ['settings-profile-email', {}, '/settings/profile/email'],
  ['guide', { action: 'url:clients' }, '/clients'],
])('%s %j opens %s', async (focusType, item, expected) => {
  openFocus({ focusType, ...item })
  await vi.waitFor(() => expect(address()).toBe(expected))
  expect(putFocus).toHaveBeenCalledOnce()
})

test.each<[string, Partial<FocusItem>, string, string?]>([
  ['chat-msg', { id: 2 }, 'chat'],
  ['worklog-in-progress', { id: 2 }, 'open-work-log'],
  ['agenda-event', { id: 7, projectId: 5 }, 'show-appointment'],
  ['welcome', {}, 'show-create-account'],
  ['welcome', {}, 'show-business-wizard', 'ann'],
  ['guide', { action: 'new-estimate' }, 'new-estimate'],
])('%s %j sends the event %s %s, and is no button without a listener', (focusType, item, event, userName) => {
  authPersistence.setUserName(userName)
  const entry = { focusType, ...item }
  openFocus(entry)
  expect([canOpenFocus(entry), putFocus.mock.calls.length]).toEqual([false, 0])

  const heard = vi.fn()
  const off = on(event as keyof Events, heard)
  openFocus(entry)
  off()
  expect(heard).toHaveBeenCalledOnce()
})

test('an entry whose page is already open refreshes that page', async () => {
  await router.push('/job/5?returnUrl=/jobs')
  const heard = vi.fn()
  const off = on('refresh', heard)
  openFocus({ focusType: 'project-status-focus', type: 'job', projectId: 5 })
  off()
  expect([heard.mock.calls.length, address()]).toEqual([1, '/job/5?returnUrl=/jobs'])
})

test('an external link opens its entry by type and id; an appointment that is not listed any more opens the agenda', async () => {
  vi.spyOn(focusService, 'getFocus').mockResolvedValue([{ focusType: 'overdue-event', id: 12, projectId: 5 }])
  await openFocusFromType('overdue-event', '13')
  expect(putFocus).not.toHaveBeenCalled()
  await openFocusFromType('overdue-event', '12')
  await vi.waitFor(() => expect(address()).toBe('/invoice/5'))
  await openFocusFromType('agenda-focus', '12')
  await vi.waitFor(() => expect(address()).toBe('/agenda'))
  openAgenda({ id: 7, date: '2026-10-15' })
  expect(shell).toMatchObject({ openAgendaId: 7, openAgendaDate: '2026-10-15' })
})
