// @vitest-environment jsdom
import { expect, test, vi } from 'vitest'
import { authPersistence } from './core/device/authPersistence'
import { shell } from './core/navigation/shell'
import { toast } from './core/dialogs/toasts'
import { armGuestReminder } from './guestReminder'

test('a guest is reminded once something was entered, but never on a page that clients see', async () => {
  vi.useFakeTimers()
  const aMinute = () => vi.advanceTimersByTimeAsync(60_000)
  armGuestReminder()
  await aMinute()
  expect(toast.view).toBeUndefined()
  authPersistence.setGuestModifiedData(1)
  shell.preview = true
  await aMinute()
  expect(toast.view).toBeUndefined()
  shell.preview = false
  await aMinute()
  await vi.dynamicImportSettled()
  expect(toast.view).toBeTruthy()
})
