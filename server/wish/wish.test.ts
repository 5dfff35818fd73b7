import { expect, test } from 'vitest'
import { testHouse } from '../testHouse'

test('feedback is sent to the support address, which can reply to the user', async () => {
  const { person, ask, mails } = await testHouse({ supportEmail: 'help@example.com' })
  const ann = await person('ann@example.com')
  await ann.ask('PUT user', { firstName: 'Ann', lastName: 'Roy' })
  expect((await ann.ask('POST wish', { body: 'More colours\r\nBcc: all@example.com' })).status).toBe(200)
  expect(mails()[0]).toMatch(/To: help@example.com\r\nReply-To: ann@example.com\r\n[^]*\r\n\r\n[^]*More colours[^]*Bcc/)
  expect((await ask('POST wish', { body: ' ' })).status).toBe(400)
  expect((await ask('POST wish', { body: 'A visitor, too' })).status).toBe(200)
})
