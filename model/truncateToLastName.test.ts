/*
 * Shows that case doesn't matter, that "c" is dropped after "B", and that a missing name sorts
 * first.
 */
import { expect, test } from 'vitest'
import { truncateToLastName } from './truncateToLastName'

test('only names up to the last name of the page are merged into it', () => {
  const list = ['c', 'b', 'A', undefined].map((name) => ({ name }))
  expect(truncateToLastName(list, { name: 'B' }).map(({ name }) => name)).toEqual([undefined, 'A', 'b'])
})
