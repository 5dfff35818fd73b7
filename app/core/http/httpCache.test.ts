import { beforeEach, expect, test, vi } from 'vitest'
import { broadcast } from '../events'
import { http } from './http'
import { httpCacheService } from './httpCache'
import { freshPage, freshUser } from '../pageState'

const requests: string[] = []
let answers = 0

beforeEach(() => {
  freshPage()
  vi.useFakeTimers()
  requests.length = answers = 0
  for (const verb of ['get', 'post', 'put', 'delete'] as const) {
    vi.spyOn(http, verb).mockImplementation(async (url: string) => {
      requests.push(`${verb} ${url}`)
      return { id: 12, answer: ++answers } as never
    })
  }
})

const read = (url: string, query?: object) => httpCacheService.get<{ answer: number }>(url, query)

test('simultaneous reads and reads within half a minute share one request, unless it fails', async () => {
  vi.mocked(http.get).mockRejectedValueOnce({ status: -1 })
  await expect(read('project/12', { silent: false })).rejects.toEqual({ status: -1 })
  const [first, second] = await Promise.all([read('project/12', { silent: false }), read('project/12', { silent: false })])
  expect(second).toBe(first)
  expect(await read('project/12', { silent: false })).toBe(first)
  await read('project/12', { silent: true })
  expect(requests.length).toBe(2)
  vi.advanceTimersByTime(30_000)
  expect(await read('project/12', { silent: false })).not.toBe(first)
})

test.each<[string, () => unknown]>([
  ['a write under the same path', () => httpCacheService.put('project/12', { id: 12 })],
  ['a failed write', () => {
    vi.mocked(http.put).mockRejectedValueOnce({ status: 500 })
    return httpCacheService.put('project/12').catch(() => {})
  }],
  ['a deletion', () => httpCacheService.delete('project/12')],
  ['clearing the path with another query', () => httpCacheService.clear('project/12?a=1')],
  ['a refresh', () => broadcast('refresh')],
  ['another user', freshUser],
])('%s deletes the cached response', async (_, act) => {
  const before = await read('project/12', { silent: false })
  await act()
  expect(await read('project/12', { silent: false })).not.toBe(before)
})

test('a response requested before a write is not cached', async () => {
  let answer = (_: unknown) => {}
  vi.mocked(http.get).mockReturnValueOnce(new Promise((send) => { answer = send }))
  const reading = read('project/12')
  const saved = await httpCacheService.put('project/12', { id: 12 })
  answer({ id: 12 })
  await reading
  expect(await read('project/12')).toBe(saved)
})

test('a response for the previous user is not cached', async () => {
  const reading = read('client/7')
  freshUser()
  const former = await reading
  expect(await read('client/7')).not.toBe(former)
})

test('written records are cached', async () => {
  const saved = await httpCacheService.put('client/7', { id: 7 })
  expect(await read('client/7')).toBe(saved)
  const made = await httpCacheService.post('client', { id: 0 })
  expect(await read('client')).toBe(made)
  await httpCacheService.put('client/12', {})
  await read('client')
  expect(requests).toEqual(['put client/7', 'post client', 'put client/12', 'get client'])
})
