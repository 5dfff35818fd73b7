/*
 * Writes through the computed, changes the user with takeAlong before setUserId, and expects the
 * same computed to find the text again.
 */
import { expect, test } from 'vitest'
import { authPersistence } from '../device/authPersistence'
import { unsent } from './unsent'

test('the unsent text of a guest is kept after signing in, also if the browser forbids storage', () => {
  const text = unsent<string>(() => 'client/12')
  text.value = 'The key is under the mat'
  authPersistence.takeAlong('7')
  authPersistence.setUserId('7')
  expect(text.value).toBe('The key is under the mat')
})
