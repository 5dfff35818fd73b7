/*
 * Checks that fixNumeric drops the sign of a text but returns a number as it is, and that
 * numberWithCommas leaves the decimals ungrouped.
 */
import { expect, test } from 'vitest'
import { fixNumeric, numberWithCommas } from './numbers'

test.each([
  ['$ 1,250.50', 1250.5], ['1.2.3', 1.23], ['-5', 5], ['.5', 0.5], ['5.', 5], ['.', null], ['', null], ['abc', null], [-5, -5], [null, null],
])('reads %o as %o', (typed, number) => expect(fixNumeric(typed)).toBe(number))

test('adds commas to the whole part of a number', () => {
  expect([999, 1000, 1000.5, -1234, '1234567.8912'].map(numberWithCommas)).toEqual(['999', '1,000', '1,000.5', '-1,234', '1,234,567.8912'])
})
