import { beforeEach, expect, test } from 'vitest'
import { authPersistence } from '../device/authPersistence'
import { userService } from './userService'

beforeEach(authPersistence.forgetMemory)

test.each([
  [{}, 'mi', '$', 'p'],
  [{ country: 'US' }, 'mi', '$', 'p'],
  [{ country: 'us', UnitSystem: 'international' }, 'km', '$', 'p'],
  [{ country: 'canada', Currency: 'USD' }, 'km', '$', 'p'],
  [{ country: 'canada', UnitSystem: 'imperial' }, 'mi', '$', 's'],
  [{ Currency: 'GBP' }, 'km', '£', 's'],
])('with %o, distances are in %s and amounts in %s (%s)', (stored, unit, symbol, pos) => {
  for (const [key, value] of Object.entries(stored)) authPersistence.setValue(key, value)
  expect(userService.getUserDistanceUnit()).toBe(unit)
  expect(userService.isUnitInMiles()).toBe(unit === 'mi')
  expect(userService.getCurrency()).toMatchObject({ symbol, pos })
})

test('ids and coordinates are numbers again after a reload', () => {
  authPersistence.setValue('preferredStoreId', '12')
  authPersistence.setValue('latitude', 45.5)
  expect([userService.getPreferredStoreId(), userService.getLatitude(), userService.getLongitude()]).toEqual([12, 45.5, null])
})
