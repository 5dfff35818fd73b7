/*
 * Sends feedback as a user and as a visitor and looks at the mail that results.
 */
import { expect, test } from 'vitest'
import { testServer } from '../testServer'

test('feedback is sent to the support address, which can reply to the user', async () => {
  const { person, api, mails } = await testServer({ supportEmail: 'help@example.com' })
  const ann = await person('ann@example.com')
  await ann.api('PUT user', { firstName: 'Ann', lastName: 'Roy' })
  // The line break must not start a new header: the expectation finds "Bcc" after the empty line
  // that ends the headers.
  expect((await ann.api('POST wish', { body: 'More colours\r\nBcc: all@example.com' })).status).toBe(200)
  expect(mails()[0]).toMatch(/To: help@example.com\r\nReply-To: ann@example.com\r\n[^]*\r\n\r\n[^]*More colours[^]*Bcc/)
  // Blanks alone count as empty.
  expect((await api('POST wish', { body: ' ' })).status).toBe(400)
  expect((await api('POST wish', { body: 'A visitor, too' })).status).toBe(200)
})
