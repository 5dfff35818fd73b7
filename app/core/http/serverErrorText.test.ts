import { beforeAll, expect, test, vi } from 'vitest'
import { getMessageFromRes } from './serverErrorText'
import { useLanguage } from '../texts/texts'

beforeAll(async () => {
  vi.stubGlobal('window', {})
  const texts = { 'ERROR.-1': 'No server', 'ERROR.GENERIC': 'Failed' }
  vi.stubGlobal('fetch', async () => Response.json(texts))
  await useLanguage('en')
})

test.each<[string, unknown]>([
  ['Name is taken', { status: 400, data: { errorMsg: 'Name is taken', errorMsgs: [{ message: 'No' }] } }],
  ['First', { status: 400, data: { errorMsgs: [{ message: 'First' }, { message: 'Second' }] } }],
  ['Outside the road', { status: 400, errorMsg: 'Outside the road' }],
  ['No server', { status: -1 }],
  ['Failed', { status: 418, data: '<html>' }],
  ['No server', [{ status: 200 }, { status: -1 }, { status: 400, data: { errorMsg: 'Later' } }]],
  ['Failed', new Error('A fault in the code')],
])('the user reads: %s', (text, failure) => expect(getMessageFromRes(failure)).toBe(text))

test('a script that cannot be loaded offline counts as a lost connection', () => {
  vi.stubGlobal('navigator', { onLine: false })
  expect(getMessageFromRes(new TypeError('Failed to fetch dynamically imported module'))).toBe('No server')
})
