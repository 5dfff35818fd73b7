// @vitest-environment jsdom
import { beforeEach, expect, test, vi } from 'vitest'
import { authPersistence } from '../device/authPersistence'
import { http } from './http'
import { nativeBridge } from '../device/nativeBridge'
import { freshPage } from '../pageState'
import { fetchUserId } from './userId'

const ask = vi.spyOn(http, 'get')
const post = vi.spyOn(http, 'post')

beforeEach(() => {
  localStorage.clear()
  authPersistence.forgetMemory()
  freshPage()
  ask.mockReset().mockResolvedValue('g1')
  post.mockReset().mockResolvedValue(undefined)
})

test('simultaneous calls share one request for the guest id, and its failure', async () => {
  ask.mockRejectedValueOnce({ status: -1 })
  const failed = await Promise.allSettled([fetchUserId(), fetchUserId()])
  expect(failed.map(({ status }) => status)).toEqual(['rejected', 'rejected'])

  expect(await Promise.all([fetchUserId(), fetchUserId(), fetchUserId()])).toEqual(['g1', 'g1', 'g1'])
  expect(await fetchUserId()).toBe('g1')
  expect(ask).toHaveBeenCalledTimes(2)
  expect([authPersistence.getGuestAuth(), authPersistence.getUserId()]).toEqual(['g1', null])
})

test('a signed-in user without an id gets one; a user who signs in meanwhile keeps their own', async () => {
  authPersistence.setUserName('Zoé')
  expect(await fetchUserId()).toBe('g1')
  expect(authPersistence.getUserId()).toBe('g1')

  authPersistence.setUserId(null)
  ask.mockImplementationOnce(async () => {
    authPersistence.setUserId('5')
    return 'g2'
  })
  expect(await fetchUserId()).toBe('5')
  expect(authPersistence.getUserId()).toBe('5')
})

test('the phone is registered for push messages once, and again after a failure', async () => {
  vi.spyOn(nativeBridge, 'isApp').mockReturnValue(true)
  vi.spyOn(console, 'log').mockImplementation(() => {})
  authPersistence.setValue('NotificationToken', 'push')
  authPersistence.setGuestAuth('g1')
  post.mockRejectedValueOnce({ status: 500 })
  await fetchUserId()
  await vi.waitFor(() => expect(console.log).toHaveBeenCalledWith('Unable to update token for userId g1'))
  await fetchUserId()
  await fetchUserId()
  expect(post.mock.calls).toEqual([['notificationtoken', { token: 'push' }], ['notificationtoken', { token: 'push' }]])
})
