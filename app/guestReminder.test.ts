// @vitest-environment jsdom
import { createApp } from 'vue'
import { expect, test, vi } from 'vitest'
import { authPersistence } from './core/device/authPersistence'
import { shell } from './core/navigation/shell'
import { showDialog } from './core/dialogs/dialogs'
import { toast } from './core/dialogs/toasts'
import { broadcast } from './core/events'
import { armGuestReminder } from './guestReminder'

test('guests are reminded to create an account after entering data, but never on pages for clients', async () => {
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
  const dialog = showDialog({}, {})
  await aMinute()
  expect(toast.view, 'beside an open dialog').toBeUndefined()
  dialog.closeModal()
  await aMinute()
  await vi.dynamicImportSettled()
  expect(toast.view).toBeTruthy()

  const reminder = createApp(toast.view!)
  reminder.mount(document.createElement('div'))
  authPersistence.setValue('UserName', 'marie')
  broadcast('login-changed')
  expect(toast.view, 'to somebody who has signed in').toBeUndefined()
  reminder.unmount()
})
