// @vitest-environment jsdom
import { beforeEach, expect, test, vi } from 'vitest'
import type { UserProfile } from '../../model/user'
import { authPersistence, perUser } from '../core/device/authPersistence'
import { dialogStack } from '../core/dialogs/dialogs'
import { on } from '../core/events'
import { http, type ApiResponse } from '../core/http/http'
import { pageBusiness, perBusiness, switchBusiness } from '../core/http/pageBusiness'
import { freshPage } from '../core/pageState'
import { unsent } from '../core/records/unsent'
import { screen } from '../core/navigation/router'
import { userService } from '../core/user/userService'
import { authService, isOlder } from './authService'
import { followOtherTabs } from './session'
import { showLogIn } from './signIn'

const maya = {
  access_token: 'a1', refresh_token: 'r1', userName: 'maya', email: 'maya@kilbride.example', userId: 7, currency: 'CAD',
  locationName: 'Ottawa', latitude: 45.4, longitude: -75.7, preferredStoreId: 3, country: 'canada',
}
const stored = (...keys: string[]) => keys.map((key) => authPersistence.getValue(key))
const answer = (data: object) => ({ data }) as ApiResponse
const signIn = async (user: object) => {
  vi.spyOn(http, 'post').mockResolvedValueOnce(user).mockResolvedValue(undefined)
  await authService.logIn('maya', null, 'paintbrush')
}

beforeEach(() => {
  vi.restoreAllMocks()
  localStorage.clear()
  authPersistence.forgetMemory()
  freshPage()
})

test('refreshing the account keeps tokens and location that are missing in the response', async () => {
  await signIn(maya)
  const heard = vi.fn()
  const off = on('login-changed', (change) => heard({ ...change, userName: authPersistence.getUserName(), locationName: userService.getLocationName() }))
  vi.spyOn(http, 'send').mockResolvedValue(answer({ userName: 'maya', userId: '7', email: 'new@kilbride.example' }))
  await authService.refreshUserInfo()
  off()
  expect(stored('Token', 'RefreshToken', 'Email', 'locationName', 'preferredStoreId')).toEqual(['a1', 'r1', 'new@kilbride.example', 'Ottawa', 3])
  expect(heard).toHaveBeenCalledWith(expect.objectContaining({ userName: 'maya', locationName: 'Ottawa', noClear: true }))
})

test('a response about the account is ignored after signing out', async () => {
  await signIn(maya)
  const ask = vi.spyOn(http, 'send').mockImplementation(async () => {
    authService.logOut()
    return answer(maya)
  })
  await authService.refreshUserInfo()
  expect(stored('Token', 'UserName', 'UserId')).toEqual(['', '', ''])
  await authService.refreshUserInfo()
  expect(ask).toHaveBeenCalledOnce()
})

test('several refused requests open only one dialog', () => {
  for (const error of ['first', 'second']) showLogIn({ auto: true, error })
  expect(dialogStack.dialogs).toHaveLength(1)
})

test('the next user finds no data of the former one, but the remembered tabs stay', async () => {
  const traces = () => stored(perUser('UserProfile'), perUser('CalcHistory'), perBusiness('ReportClientId')).join('')
  const leave = () => {
    authPersistence.setUserProfile({} as UserProfile)
    authPersistence.setValue(perUser('CalcHistory'), 'x')
    authPersistence.setValue(perBusiness('ReportClientId'), 'x')
    authPersistence.setEmailBodyV2(3, 'x')
    authPersistence.setValue('EstimateTab', 'x')
  }
  await signIn(maya)
  leave()
  await signIn(maya)
  expect(traces()).toBe('{}xx')
  await signIn({ ...maya, userId: 8, locationName: undefined })
  expect(traces() + stored('locationName', 'EstimateTab').join('')).toBe('x')
  expect(authPersistence.getEmailBodyV2(3)).toBeNull()

  leave()
  authPersistence.setGuestAuth('g1')
  authService.logOut()
  const session = ['Token', 'RefreshToken', 'Guest-Auth', 'UserName', 'FullUserName', 'UserId', 'Email', 'ShowroomId', 'Country', 'locationName']
  expect(traces() + stored(...session).join('')).toBe('')
  expect(stored('EstimateTab')).toEqual(['x'])
  expect(authPersistence.getEmailBodyV2(3)).toBeNull()
  await signIn(maya)
  expect([traces(), authPersistence.getEmailBodyV2(3)]).toEqual(['', 'x'])
})

test('unsent texts of a guest are kept after signing in', async () => {
  const text = unsent<string>(() => 'client/12')
  text.value = 'The key is under the mat'
  await signIn(maya)
  expect(text.value).toBe('The key is under the mat')
  authService.logOut()
  expect(text.value).toBeNull()
})

test('all tabs show the same unsent text until one of them has sent it', () => {
  const text = unsent<string>(() => 'client/12')
  text.value = 'Ring twice'
  const key = Object.keys(localStorage).find((name) => name.includes('unsent'))!
  for (const there of ['Ring three times', null]) {
    localStorage.setItem(key, JSON.stringify(there ? JSON.stringify(there) : ''))
    window.dispatchEvent(new StorageEvent('storage', { key }))
    expect(text.value).toBe(there)
  }
})

test('a retry after a lost response continues with the same new account; another address creates another one', async () => {
  let isLost = true
  const post = vi.spyOn(http, 'post').mockImplementation(async (url) => {
    if (url === 'Token' && isLost) throw new Error('Lost')
    return maya
  })
  const create = (email: string) => authService.createAccount(email, 'paintbrush', 'paintbrush').catch(() => {})
  await create('maya@kilbride.example')
  isLost = false
  await create('maya@kilbride.example')
  isLost = true
  for (const email of ['noor@kilbride.example', 'nora@kilbride.example']) await create(email)
  const keys = post.mock.calls.filter(([url]) => url === 'Account/Register').map(([,, query]) => (query as { requestKey: string }).requestKey)
  expect(keys[0]).toMatch(/^\d+-/)
  expect(keys.map((key) => keys.indexOf(key))).toEqual([0, 0, 2, 3])
})

test('if another user signs in in another tab, this tab follows and rebuilds its screen', async () => {
  await signIn(maya)
  const heard = vi.fn()
  const off = on('login-changed', (change) => heard({ ...change, userName: authPersistence.getUserName(), locationName: userService.getLocationName() }))
  const key = screen.key
  followOtherTabs()
  localStorage.setItem('ls.UserName', '"noor"')
  window.dispatchEvent(new StorageEvent('storage', { key: 'ls.UserName' }))
  expect(heard).not.toHaveBeenCalled()
  localStorage.setItem('ls.UserId', '"9"')
  window.dispatchEvent(new StorageEvent('storage', { key: 'ls.UserId' }))
  off()
  expect(heard.mock.calls).toEqual([[expect.objectContaining({ userName: 'noor' })]])
  expect([authPersistence.getUserId(), screen.key]).toEqual(['9', key + 1])

  // If the same user signs out and in again, the tab goes on in the same business.
  switchBusiness(5)
  const businesses = [['', ''], ['noor', '9'], ['maya', '7']].map(([name, id]) => {
    localStorage.setItem('ls.UserName', JSON.stringify(name))
    localStorage.setItem('ls.UserId', JSON.stringify(id))
    window.dispatchEvent(new StorageEvent('storage', { key: 'ls.UserId' }))
    return pageBusiness()
  })
  expect(businesses).toEqual([null, 5, null])
})

test.each([['1.702', '1.650', false], ['1.702', '1.702', false], ['1.702', '1.800', true], ['1.702', '2.0', true], ['1.702', '3', false]])(
  'version %s where the server wants %s is too old: %s', (current, minimum, older) => expect(isOlder(current, minimum)).toBe(older))
