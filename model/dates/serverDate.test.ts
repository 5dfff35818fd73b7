import { expect, test } from 'vitest'
import { readServerDate } from './serverDate'

test.each([
  ['/Date(-86400000)/', '1969-12-31T00:00:00.000Z'],
  ['2024-02-29T10:00:00-05:00', '2024-02-29T15:00:00.000Z'],
])('reads %s as %s', (text, date) => expect(readServerDate(text).toISOString()).toBe(date))
