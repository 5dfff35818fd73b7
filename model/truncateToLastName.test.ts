import { expect, test } from 'vitest'
import { truncateToLastName } from './truncateToLastName'

test('a page of names takes from another list what belongs into it', () => {
  const list = ['c', 'b', 'A', undefined].map((name) => ({ name }))
  expect(truncateToLastName(list, { name: 'B' }).map(({ name }) => name)).toEqual([undefined, 'A', 'b'])
})
