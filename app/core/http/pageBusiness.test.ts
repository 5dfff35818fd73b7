import { expect, test } from 'vitest'
import type { UserProfile } from '../../../model/user'
import { authPersistence } from '../device/authPersistence'
import { perBusiness, switchBusiness } from './pageBusiness'

test('ids of records are not taken along to the next employer', () => {
  const lastClient = (business: number) => {
    switchBusiness(business)
    authPersistence.setUserProfile({ workspace: business, businessIds: [business] } as UserProfile)
    return perBusiness('TimesheetLastClientId')
  }
  authPersistence.setValue(lastClient(5), 12)
  expect(authPersistence.getValue(lastClient(6))).toBeNull()
  expect(authPersistence.getValue(lastClient(5))).toBe(12)
})
