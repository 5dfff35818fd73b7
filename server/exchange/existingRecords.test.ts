import { expect, test } from 'vitest'
import { areSame } from './existingRecords'

const [email, tel1, addressLine1] = ['ann@example.com', '450 555-0110', '7 Oak Street']
test.each([
  ['neither has any details', {}, {}, true],
  ['only one has details', {}, { email }, false],
  ['they have different kinds of details', { tel1 }, { email }, false],
  ['one has more details', { email }, { email, tel1, addressLine1 }, true],
  ['the phone number is written in another way', { tel1 }, { tel1: '+1 (450) 555.0110' }, true],
  ['the phone number has the code of the country', { tel1: '0761/20 00 74' }, { tel1: '+49 761 200074' }, true],
  ['the street is written in another way', { addressLine1 }, { addressLine1: '7 oak street' }, true],
  ['father and son share phone number and street', { email, tel1, addressLine1 }, { email: 'son@example.com', tel1, addressLine1 }, false],
])('clients with the same name: %s', (_name, one, other, expected) => {
  expect([areSame(one, other), areSame(other, one)]).toEqual([expected, expected])
})
