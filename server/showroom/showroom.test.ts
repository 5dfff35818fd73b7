import { expect, test } from 'vitest'
import { ElementType } from '../../model/forms/elementType'
import type { FormElement } from '../../model/forms/formElement'
import { testServer } from '../testServer'

const boundary = 'limit'
const picture = (name: string) => [
  `--${boundary}`, `Content-Disposition: form-data; name="file"; filename="${name}"`, 'Content-Type: application/pdf', '', 'paper', `--${boundary}--`, '',
].join('\r\n')

async function office() {
  const server = await testServer()
  const [ann, bob] = [await server.person('ann@example.com'), await server.person('bob@example.com')]
  await ann.api('PUT showroomsettings', { name: 'Roy & Sons', addressLine1: '41 Alder Street', city: 'Ottawa', bannerId: 3 })
  const upload = (who: typeof ann, address: string) =>
    who.api(`POST upload/${address}`, picture('licence.pdf'), { 'content-type': `multipart/form-data; boundary=${boundary}` })
  return { ...server, ann, bob, upload }
}

test('only members see the page of a business before it is published; the public never sees the street', async () => {
  const { ann, bob, api, guest, employ } = await office()
  const { data: own } = await ann.api('GET showroom/1')
  expect(own).toMatchObject({ id: 1, name: 'Roy & Sons', addressLine1: '41 Alder Street', canEdit: true, services: [], licenses: [], insurances: [], portfolios: [] })
  expect(own.bannerId).toBeUndefined()
  const strangers = [api, bob.api, (await guest()).api]
  for (const stranger of strangers) expect((await stranger('GET showroom/1')).data).toEqual({})
  expect((await bob.api('GET showroom/2')).data).toEqual({ id: 2, name: 'bob' })
  expect((await bob.api('GET showroom')).data).toEqual({})

  await ann.api('PUT showroomsettings', { published: true, publishedOnDirectory: true })
  for (const stranger of strangers) {
    const { data } = await stranger('GET showroom/1')
    expect(data).toMatchObject({ name: 'Roy & Sons', city: 'Ottawa', published: true, canEdit: false, bannerId: 1001 })
    expect(data).not.toHaveProperty('addressLine1')
  }
  await ann.api('PUT showroomsettings', { published: false, bannerId: 3 })
  expect((await ann.api('GET showroom/1')).data).toMatchObject({ bannerId: 1001, publishedOnDirectory: true })
  employ(bob, ann)
  expect((await bob.api('GET showroom/1')).data).toMatchObject({ addressLine1: '41 Alder Street', canEdit: false })
})

test('only owners can change licences and finished jobs, and deleting these also deletes their pictures', async () => {
  const { ann, bob, upload, employ } = await office()
  const add = async (type: string, more: object) => (await ann.api('POST portfolio', { type, ...more })).data
  const [licence, job] = [await add('license', { name: 'General contractor', number: 'GC-20481' }), await add('portfolio', { name: 'Alder Street' })]
  expect((await ann.api('POST portfolio', { type: 'diploma' })).status).toBe(400)
  expect((await upload(ann, `portfolio?parentId=${job.id}`)).status).toBe(200)
  const { data: { id: file } } = await upload(ann, `license?parentId=${licence.id}`)
  expect((await upload(ann, `license?parentId=${job.id}`)).status).toBe(404)

  employ(bob, ann)
  const refused = ['POST portfolio', 'PUT portfolio', `DELETE portfolio/${job.id}`, `DELETE upload/${file}`, 'POST offeredservice']
  for (const address of refused) expect((await bob.api(address, { ...job, id: job.id })).status, address).toBe(403)
  expect((await upload(bob, `portfolio?parentId=${job.id}`)).status).toBe(403)

  expect((await ann.api('PUT portfolio', { ...licence, number: 'GC-7' })).data).toMatchObject({ number: 'GC-7', images: [{ imageId: file }] })
  expect((await ann.api('GET showroom/1')).data).toMatchObject({
    licenses: [{ id: licence.id, name: 'General contractor', number: 'GC-7', images: [{ imageId: file, fileName: 'licence.pdf' }] }],
    portfolios: [{ id: job.id, name: 'Alder Street', images: [{ fileName: 'licence.pdf' }] }],
  })
  expect((await ann.api('GET showroom')).data.portfolios).toBeUndefined()
  await ann.api(`DELETE portfolio/${licence.id}`)
  expect((await ann.api(`DELETE upload/${file}`)).status).toBe(404)
  expect((await ann.api('GET showroom/1')).data).toMatchObject({ licenses: [], portfolios: [{ images: [{}] }] })

  // Deleting a business also removes its page, and its entry in the directory.
  await ann.api('PUT showroomsettings', { published: true, publishedOnDirectory: true })
  const listed = async () => (await ann.api('GET banner?filter=Roy')).data.total
  expect(await listed()).toBe(1)
  await ann.api('DELETE showroomsettings/1')
  expect(await listed()).toBe(0)
  await ann.api('PUT showroomsettings', { name: 'Ann' })
  expect((await ann.api('GET showroom/1')).data).toMatchObject({ name: 'Ann', portfolios: [] })
})

test('the contact form on a public page creates a lead with the contact data of the visitor', async () => {
  const { ann, guest, api, mails } = await office()
  const { leadsForm } = (await ann.api('GET showroomsettings')).data
  expect((await api(`GET projecthistory/${leadsForm}`)).data).toEqual({})
  const { data: form } = await api(`GET quaform/${leadsForm}`, undefined, { 'accept-language': 'fr' })
  const answers: Record<string, Partial<FormElement>> = {
    name: { value: 'Dora Lind' }, email: { value: 'dora@example.com' }, phone: { value: '613 555-0142' },
    address: { addressLine1: '4 Elm Street', city: 'Ottawa' }, message: { value: 'Repeindre' },
  }
  for (const element of form.design.children as FormElement[]) Object.assign(element, answers[element.propName!])
  expect(form.design.children[0]).toMatchObject({ __type: ElementType.Text, name: 'Nom' })

  const visitor = await guest()
  const { data: client } = await visitor.api('POST client', { isFrozen: true })
  const { data: request } = await visitor.api('POST project', { typeId: 40, name: form.design.name, clientId: client.id })
  expect((await visitor.api(`POST projectmerge/${request.id}`, { design: { __type: 1, children: [form.design] } })).status).toBe(200)
  const wish = { projectId: request.id, clientId: client.id, autoBid: true, requests: [{ businessId: 1 }] }
  const send = () => api('POST request', wish, { ...visitor.headers, 'accept-language': 'fr' })
  expect((await send()).status).toBe(400)
  await ann.api('PUT showroomsettings', { published: true })
  expect((await send()).status).toBe(200)

  const [lead] = (await ann.api('GET leads?filter=dora')).data.found.items
  expect(lead).toMatchObject({ name: 'Demande de contact', clientName: 'Dora Lind' })
  const { frozenClientId, shareId } = (await ann.api(`GET shoppingitem?projectId=${lead.id}`)).data
  expect((await ann.api(`GET client/${frozenClientId}?shareId=${shareId}`)).data)
    .toMatchObject({ name: 'Dora Lind', email: 'dora@example.com', tel1: '613 555-0142', city: 'Ottawa' })
  // The mail is in the language of the business, and replies go to the visitor.
  expect(mails()).toEqual([expect.stringMatching(/To: ann@example.com\r\nReply-To: dora@example.com[^]*See the request/)])
})
