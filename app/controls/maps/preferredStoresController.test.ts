import { effectScope } from 'vue'
import { expect, test, vi } from 'vitest'
import { authPersistence } from '../../core/device/authPersistence'
import { on } from '../../core/events'
import { http } from '../../core/http/http'
import { preferredStoresController } from './preferredStoresController'

test('a user chooses which stores prices come from, and in which order', async () => {
  const [a, b, c, suggested] = [{ id: 1 }, { id: 2 }, { id: 3 }, { id: 0 }]
  let settings: object = { productFilter: 0 }
  vi.spyOn(http, 'get').mockImplementation(async (url) => (url === 'user' ? settings : [a, suggested, b, c]))
  const put = vi.spyOn(http, 'put').mockImplementation(async (url, body) => (url === 'user' ? settings = body as object : { items: body }))
  const post = vi.spyOn(http, 'post').mockResolvedValue({ items: [] })
  const refused = vi.fn()
  on('show-log-in', refused)

  const base = effectScope().run(preferredStoresController)!
  base.appendBanner({ id: 7 })
  expect([refused.mock.calls.length, post.mock.calls.length]).toEqual([1, 0])

  authPersistence.setUserName('maya')
  authPersistence.setValue('preferredStoreId', 5)
  const changed = vi.fn()
  on('preferred-store-changed', changed)
  base.filterSelectedOnly()
  await vi.waitFor(() => expect(changed).toHaveBeenCalledWith(5))
  expect(settings).toEqual({ productFilter: 1 })
  await vi.waitFor(() => expect(base.preferredStores).toHaveLength(4))
  expect(base.filter).toBe('selectedOnly')

  for (const [store, offset, order] of [[b, -1, [b, a, c]], [b, -1, [b, a, c]], [b, 1, [a, b, c]], [c, 1, [a, b, c]]] as const) {
    await base.moveBanner(store, offset)
    expect(put).toHaveBeenLastCalledWith('userpreferredstores', order)
  }
  await Promise.all([base.moveBanner(a, 1), base.moveBanner(a, 1)])
  expect(put).toHaveBeenLastCalledWith('userpreferredstores', [b, c, a])
  base.appendBanner({ id: 7, bannerId: null, name: 'Kilbride' })
  expect(post).toHaveBeenLastCalledWith('userpreferredstores', { bannerId: 7, name: 'Kilbride' })
})
