/*
 * Checks that a position is stored on the server when one is found, and that nothing is sent
 * otherwise. The browser's geolocation, the app's permission request and the post are all
 * replaced.
 */
import { beforeEach, expect, test, vi } from 'vitest'
import { http } from '../../core/http/http'
import { nativeBridge } from '../../core/device/nativeBridge'
import { getGPSLocation } from './gpsLocation'

const post = vi.spyOn(http, 'post')
// `void` matters: Vitest would take the returned mock, a function, for a cleanup and call it after
// each test.
beforeEach(() => void post.mockReset().mockResolvedValue({ id: 7 }))

const browser = (getCurrentPosition: (found: (position: unknown) => void, fail: (reason: unknown) => void) => void) =>
  vi.stubGlobal('navigator', { geolocation: { getCurrentPosition } })

test('the position found by the browser is stored on the server', async () => {
  browser((found) => found({ coords: { latitude: 45.4, longitude: -75.7 } }))
  expect(await getGPSLocation(true)).toMatchObject({ lat: 45.4, lng: -75.7, id: 7 })
  expect(post).toHaveBeenCalledWith('location', expect.objectContaining({ latitude: 45.4, longitude: -75.7 }), { manual: true })
})

test('without a position, nothing is stored', async () => {
  browser((_, fail) => fail({ code: 1 }))
  // A refusal in the browser rejects, but one in the app, below, resolves to undefined.
  await expect(getGPSLocation()).rejects.toHaveProperty('errorMsg')
  vi.spyOn(nativeBridge, 'isApp').mockReturnValue(true)
  vi.spyOn(nativeBridge, 'askPermissions').mockImplementation((_, answer) => answer(false, false))
  expect(await getGPSLocation()).toBeUndefined()
  expect(post).not.toHaveBeenCalled()
})
