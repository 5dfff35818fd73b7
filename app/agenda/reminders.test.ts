import { expect, test } from 'vitest'
import { authPersistence } from '../core/device/authPersistence'
import { lastReminders, rememberReminder } from './reminders'

test('a signed-in user keeps rights and reminders that an older version has stored without the id of the user', () => {
  authPersistence.setUserId('5')
  authPersistence.setValue('UserProfile', '{"workspace":3}')
  authPersistence.setValue('LastReminder-1', true)
  expect(authPersistence.getUserProfile()).toEqual({ workspace: 3 })
  expect(lastReminders()).toEqual([{ typeId: 1, offsetSec: -1800 }])
  rememberReminder(1, false)
  expect(lastReminders()).toEqual([])
})

test('the next user doesn\'t get rights and reminders that an older version has stored for the former one', () => {
  authPersistence.setUserId('5')
  authPersistence.setValue('UserProfile-3', '{"workspace":3}')
  authPersistence.setValue('LastReminder-1', true)
  authPersistence.forgetUserValues()
  authPersistence.setUserId('6')
  expect([authPersistence.getUserProfile(3), lastReminders()]).toEqual([null, []])
})
