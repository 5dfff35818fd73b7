import { expect, test } from 'vitest'
import { fixNumeric } from './fixNumeric'

test.each([
  ['$ 1,250.50', 1250.5], ['1.2.3', 1.23], ['-5', 5], ['.5', 0.5], ['5.', 5], ['.', null], ['', null], ['abc', null], [-5, -5], [null, null],
])('%o is the number %o', (typed, number) => expect(fixNumeric(typed)).toBe(number))
