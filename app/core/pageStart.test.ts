import { expect, test } from 'vitest'
import { isForClients, languageOfLink } from './pageStart'

test.each([
  ['/', undefined], ['/fr', 'fr'], ['/fr/estimates', 'fr'], ['/en/?lang=fr', 'fr'], ['/fr/?lang=en', 'en'], ['/estimates?lang=es', 'es'],
  ['/friends', undefined], ['/?lang=xx', undefined],
])('the address %s contains the language %s', (address, asked) => {
  expect(languageOfLink(new URL(address, 'https://bildora.example'), null, false)).toBe(asked)
})

test.each([
  ['/fr/estimate-preview/1', true], ['/feed/abc', true], ['/payment-received/5', true], ['/payment-received-msg/5', false], ['/estimate/1', false],
  ['/fr/lead-preview/1', false], ['/client-feed/1', false],
])('the page %s is for clients: %s', (path, isTheirs) => {
  expect(isForClients(path)).toBe(isTheirs)
})
