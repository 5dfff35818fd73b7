import { beforeEach, expect, test, vi } from 'vitest'
import type { FocusItem } from '../../model/focus'
import { authPersistence } from '../core/device/authPersistence'
import { broadcast, on, type Events } from '../core/events'
import { router } from '../core/navigation/router'
import { useAttention } from './attention'
import { focusService } from './focusService'

vi.useFakeTimers()
vi.stubGlobal('document', new EventTarget())
router.addRoute({ path: '/invoice/:id', component: {} })
for (const event of ['chat', 'show-create-account']) on(event as keyof Events, () => {})
const getFocus = vi.spyOn(focusService, 'getFocus')
const entries = (...focusTypes: string[]) => focusTypes.map((focusType): FocusItem => ({ focusType }))
const shown = () => useAttention().items.map(({ focusType }) => focusType).join()

function enter(userName: string | null, showroomId?: number) {
  authPersistence.setUserName(userName)
  authPersistence.setShowroomId(showroomId)
  broadcast('login-changed')
}

beforeEach(() => {
  enter(null)
  getFocus.mockReset().mockResolvedValue(entries('chat-msg', 'settings-nowhere', 'overdue-event'))
})

test('guests see a welcome entry without a request; for users, the list is loaded every minute, without unusable entries', async () => {
  expect(shown()).toBe('welcome')
  await vi.advanceTimersByTimeAsync(60_000)
  expect(getFocus).not.toHaveBeenCalled()

  enter('ann')
  await vi.advanceTimersByTimeAsync(60_000)
  expect([shown(), getFocus.mock.calls.length, useAttention().hasChatMessages]).toEqual(['welcome,chat-msg,overdue-event', 2, true])

  enter('ann', 5)
  expect(shown()).toBe('')
  await vi.advanceTimersByTimeAsync(0)
  expect(shown()).toBe('chat-msg,overdue-event')
})

test('after a failure, the entries stay, and the error is shown until the next response', async () => {
  enter('ann', 5)
  await vi.advanceTimersByTimeAsync(0)
  getFocus.mockRejectedValueOnce({ status: 500, data: { errorMsg: 'The list is being rebuilt.' } })
  broadcast('refresh-focused')
  await vi.advanceTimersByTimeAsync(0)
  expect([shown(), useAttention().note]).toEqual(['chat-msg,overdue-event', 'The list is being rebuilt.'])
  broadcast('back-online')
  await vi.advanceTimersByTimeAsync(0)
  expect(useAttention().note).toBeUndefined()
})

test('a response for a user who has signed out is ignored', async () => {
  enter('ann', 5)
  enter(null)
  await vi.advanceTimersByTimeAsync(0)
  expect([shown(), useAttention().hasChatMessages]).toEqual(['welcome', false])
})

test('the timesheet is reloaded if another device has started, paused or stopped a timer', async () => {
  enter('ann', 5)
  await vi.advanceTimersByTimeAsync(0)
  const changed = vi.fn()
  on('timesheet/changed', changed)
  for (const lastPauseDate of [null, null, '2026-10-15T09:00:00Z']) {
    getFocus.mockResolvedValue([{ focusType: 'worklog-in-progress', id: 3, lastPauseDate }])
    await vi.advanceTimersByTimeAsync(60_000)
  }
  expect(changed).toHaveBeenCalledTimes(2)

  // When the user returns to the page, the list is loaded at once.
  getFocus.mockResolvedValue([])
  document.dispatchEvent(new Event('visibilitychange'))
  await vi.advanceTimersByTimeAsync(0)
  expect(changed).toHaveBeenCalledTimes(3)
})
