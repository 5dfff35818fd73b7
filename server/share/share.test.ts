import { expect, test } from 'vitest'
import { ProjectType } from '../../model/documents/projectType'
import { ShareAction } from '../../model/documents/shareAction'
import { testServer } from '../testServer'

const read = (mail: string) => mail.replace(/\?=\r\n =\?/g, '?==?').replace(/=\?utf-8\?B\?(.*?)\?=/g, (_, words) => Buffer.from(words, 'base64').toString())

test('mails are sent in the name of the business, with its address for replies; a receipt can link to an invoice that was never sent', async () => {
  const { person, api: client, mails } = await testServer()
  const { api } = await person('zoe@example.com')
  await api('PUT showroomsettings', { name: 'Érable & Fils, toits et façades\r\nBcc: eve@example.com', email: 'office@example.com\r\n' })
  const { data: { id } } = await api('POST project', { typeId: ProjectType.Invoice, items: [{ customName: 'Roof', customQuantity: 1, customPrice: 900 }] })
  const receipt = (email: string, body = 'Thank you, <Amara>') => api('POST share', { action: ShareAction.PaymentReceiptEmail, id, email, subject: 'Reçu', body })
  expect((await receipt('amara@example.org')).status).toBe(200)
  const mail = read(mails()[0])
  expect(mail).toMatch(/^From: Érable & Fils, toits et façades Bcc: eve@example.com <no-reply@\S+>\r\nTo: amara@example.org\r\nReply-To: office@example.com\r\nSubject: Reçu\r\n/)
  const link = /\/invoice-preview\/(\S+)/.exec(mail)![1]
  expect(mail).toMatch(new RegExp(`Thank you, &lt;Amara&gt;[^]+<a href="http\\S+/invoice-preview/${link}"`))
  expect((await client(`GET shoppingitem?projectId=${link}`)).data).toMatchObject({ id, estimatedCost: 900 })
  expect((await api(`GET project/${id}`)).data).toMatchObject({ status: 0, isFrozen: false })

  // An address only gets a limited number of mails. Of several addresses, all get the mail or none.
  const others = Array.from({ length: 29 }, () => 'amara@example.org').join()
  expect((await receipt(others)).status).toBe(200)
  expect((await receipt('bo@example.org, amara@example.org')).status).toBe(429)
  expect(mails()).toHaveLength(30)
  const message = () => api('POST share', { action: ShareAction.PaymentReceiptSMS, id, phone: '613 555 0142', body: 'Thank you' })
  const messages = await Promise.all(Array.from({ length: 31 }, message))
  expect(messages.map(({ status }) => status)).toEqual([...Array(30).fill(200), 429])
  expect(mails().join()).not.toContain('showroom-preview')
  await api('PUT showroomsettings', { published: true })
  expect((await receipt('bo@example.org')).status).toBe(200)
  expect(mails().join()).toMatch(/\/showroom-preview\/1\/\S+fils/)

  // Mail servers cut lines of more than 998 bytes.
  const paragraph = 'é'.repeat(600)
  await receipt('cy@example.org', paragraph)
  const [, head, text] = mails().find((mail) => mail.includes('To: cy@'))!.split('\r\n\r\n')
  expect(head).toContain('base64')
  expect(text.split('\r\n')[0]).toHaveLength(76)
  expect(Buffer.from(text, 'base64').toString()).toContain(`${paragraph}\r\n\r\n`)
})
