import { beforeEach, expect, test, vi } from 'vitest'
import { effectScope } from 'vue'
import { AccessRight } from '../../model/accessRights'
import { guestProfile } from '../../model/user'
import { nativeBridge } from '../core/device/nativeBridge'
import { broadcast } from '../core/events'
import { freshPage } from '../core/pageState'
import { setUserProfile } from '../core/user/profile'
import { photosController } from './photosController'
import { uploadService } from './uploadService'

const getPhotos = vi.spyOn(uploadService, 'getPhotos')
const pool = (count: number, first = 1) => ({ photos: Array.from({ length: count }, (_, index) => ({ imageId: first + index })) })
let scope = effectScope()
const start = (max?: number) => scope.run(() => photosController(max))!

beforeEach(() => {
  scope.stop()
  scope = effectScope()
  freshPage()
  getPhotos.mockReset()
})

test.each([[false, 20], [true, 19]])('photos are loaded page by page; the first page leaves room for the buttons (app: %s)', async (isApp, first) => {
  vi.spyOn(nativeBridge, 'isApp').mockReturnValue(isApp)
  getPhotos.mockResolvedValueOnce(pool(first))
  const view = start()
  await vi.waitFor(() => expect(view.hasMore).toBe(true))
  getPhotos.mockResolvedValueOnce(pool(5, 100))
  await view.more()
  expect([view.photos?.length, view.hasMore]).toEqual([first + 5, false])
  expect(getPhotos.mock.calls).toEqual([[{ sortOrder: 1, skip: 0, take: first }], [{ sortOrder: 1, skip: first, take: 21 }]])
})

test('a response that arrives after the gallery was reloaded is ignored', async () => {
  getPhotos.mockResolvedValueOnce(pool(20))
  const view = start()
  await vi.waitFor(() => expect(view.photos).toHaveLength(20))
  let answer = (_: ReturnType<typeof pool>) => {}
  getPhotos.mockReturnValueOnce(new Promise((done) => { answer = done })).mockResolvedValueOnce(pool(3, 50))
  const late = view.more()
  broadcast('photos/refresh')
  await vi.waitFor(() => expect(view.photos).toHaveLength(3))
  answer(pool(21, 21))
  await late
  expect(view.photos).toEqual(pool(3, 50).photos)
})

test('selecting too many photos drops the oldest one, and a second click deselects a photo', () => {
  getPhotos.mockResolvedValue(pool(0))
  const view = start(2)
  for (const id of [1, 2, 3, 2]) view.toggle(id)
  expect(view.selected).toEqual([3])
  view.add(4, 5)
  expect(view.selected).toEqual([4, 5])
})

test('photos are not requested for users who may not see them', () => {
  setUserProfile({ ...guestProfile(''), photos: AccessRight.Hidden })
  expect(start().photos).toEqual([])
  expect(getPhotos).not.toHaveBeenCalled()
})
