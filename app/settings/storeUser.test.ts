import { expect, test, vi } from 'vitest'
import { userService } from '../core/user/userService'
import { storeUser } from './storeUser'

test.each([
  [{ state: 'QC' }, { state: 'QC', country: 'CA' }],
  [{ state: 'Bavaria', country: 'DE' }, { state: null, country: 'DE' }],
  [{ state: '' }, { state: null, country: null }],
  [{ firstName: 'Ann' }, { firstName: 'Ann' }],
])('%o is sent as %o', async (changes, sent) => {
  const send = vi.spyOn(userService, 'setUserSettings').mockResolvedValue({})
  await storeUser(changes)
  expect(send).toHaveBeenLastCalledWith({ ...sent, dateOfBirth: new Date(1970, 1, 1).toISOString() })
})
