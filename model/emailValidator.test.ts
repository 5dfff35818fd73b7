import { expect, test } from 'vitest'
import { bareAddresses, emailValidator } from './emailValidator'

test.each([
  [' Zoe.B+c@Mail-1.Example.COM ', true], ['"zoe b"@example.com', true], ['zoe@[127.0.0.1]', true], ['zoé@example.ca', true],
  ['', false], [null, false], ['zoe@example', false], ['.zoe@example.com', false], ['zoe..b@example.com', false], ['zoe b@example.com', false],
  ['"x"<one@a.example>,<two@b.example>,"y"@c.example', false], ['"x\\" y"@c.example', false], ['"x\nBcc: y"@c.example', false], ['zoe@example.c', false], ['a@b.ca, c@d.ca', false],
])('%o is a valid address: %o', (text, valid) => expect(emailValidator.isValid(text)).toBe(valid))

test.each([
  ['a@b.ca; c@d.ca,e@f.ca', true], ['', true], ['a@b.ca;', false], ['a@b.ca; c', false],
])('%o is a valid list of addresses: %o', (text, valid) => expect(emailValidator.isValidMultiple(text)).toBe(valid))

test.each([
  ['Zoe Burke <zoe@b.ca>', 'zoe@b.ca'], ['"Burke, Zoe" <zoe@b.ca>', 'zoe@b.ca'], ['a@b.ca; Zoe <zoe@b.ca>, <c@d.ca>', 'a@b.ca; zoe@b.ca, c@d.ca'],
  ['Zoe <zoe', 'Zoe <zoe'], [null, undefined],
])('removes names from the addresses %o', (text, addresses) => expect(bareAddresses(text)).toBe(addresses))
