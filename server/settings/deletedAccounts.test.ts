import { mkdirSync, readdirSync } from 'node:fs'
import { join } from 'node:path'
import { expect, onTestFinished, test, vi } from 'vitest'
import { TeamRole } from '../../model/accessRights'
import { ProjectType } from '../../model/documents/projectType'
import { ShareAction } from '../../model/documents/shareAction'
import { emptyFolder } from '../core/emptyFolder'
import { identifier, sql } from '../core/database'
import { userName } from '../core/members'
import { testServer } from '../testServer'

const week = 7 * 24 * 3600_000

test('deleting an account signs it out, signing in within a week restores it, and its data is removed after that, but not that of others', async () => {
  vi.useFakeTimers({ toFake: ['Date', 'setInterval', 'clearInterval'] })
  onTestFinished(() => { vi.useRealTimers() })
  const data = emptyFolder()
  const { db, api, person, employ, signIn, guest } = await testServer({ data, accessSeconds: 3 * week })
  const [ann, bob, maya] = [await person('ann@example.com'), await person('bob@example.com'), await person('maya@example.com')]
  await ann.api('PUT user', { firstName: 'Ann', lastName: 'Roy' })
  await ann.api('PUT showroomsettings', { name: 'Roy Painting' })
  const client = (await ann.api('POST client', { name: 'Kilbride' })).data
  const estimate = (await ann.api('POST project', { name: 'Deck', typeId: 0, clientId: client.id })).data
  await ann.api('POST shoppingitem', { projectId: estimate.id, customName: 'Boards', customPrice: 12, customQuantity: 3 })
  await ann.api('POST payments', { projectId: estimate.id, amount: 5 })
  await ann.api('POST gpslocation', [{ time: new Date().toISOString(), latitude: 45, longitude: -73 }])
  const { file } = db.get<{ file: number }>(sql`insert into file (size) values (3) returning id as file`)!
  mkdirSync(join(data, 'uploads', String(file)))
  db.run(sql`insert into upload (id, workspace, user, kind, type, file, createdOn) values (9, 1, 1, 'photo', 'photo', ${file}, '')`)
  employ(maya, ann)
  await maya.api('POST client', { name: 'Of Maya at work' })
  // Ann is also a member of Bob's business.
  await bob.api('PUT showroomsettings', { name: 'Bob\'s Roofs' })
  employ(ann, bob, { clients: 1 })
  const made = (await ann.api('POST client', { name: 'Made at Bob\'s' })).data
  const question = (await ann.api('POST question', { name: 'How?' })).data
  await bob.api(`POST vote/${question.shareId}`, { vote: 1 })

  expect((await (await guest()).api('POST deletealluserdata')).status).toBe(401)
  const again = async () => {
    const { data } = await signIn('ann@example.com')
    return { ...data, api: (address: string) => api(address, undefined, { authorization: `Bearer ${data.access_token}` }) }
  }
  expect((await ann.api('POST deletealluserdata')).status).toBe(200)
  expect((await ann.api('GET user')).status).toBe(401)
  vi.setSystemTime(Date.now() + week - 1000)
  const back = await again()
  expect([back.accountKept, (await again()).accountKept]).toEqual([true, false])

  await back.api('POST deletealluserdata')
  vi.setSystemTime(Date.now() + week + 1000)
  vi.advanceTimersByTime(3600_000)
  await vi.waitFor(() => expect(db.get(sql`select 1 from leaving`)).toBeUndefined())
  expect((await signIn('ann@example.com')).status).toBe(400)

  expect((await bob.api(`GET client/${made.id}`)).data).toMatchObject({ name: 'Made at Bob\'s' })
  expect(db.all(sql`select data ->> 'name' as name from client`)).toEqual([{ name: 'Made at Bob\'s' }])
  for (const table of ['project', 'shoppingitem', 'payment', 'position', 'event', 'upload']) {
    expect(db.all(sql`select * from "${identifier(table)}"`), table).toEqual([])
  }
  expect(db.all(sql`select * from pragma_foreign_key_check`)).toEqual([])
  expect(userName(db, 1)).toBe('Ann Roy')
  expect(db.all(sql`select user, deleted from colleague where workspace = 2 order by user`)).toEqual([{ user: 1, deleted: 1 }, { user: 2, deleted: 0 }])
  // Maya, who worked for Ann, has no business now.
  expect((await maya.api('GET profile')).data).toMatchObject({ businessIds: [] })
  // The email address can be registered again.
  expect((await person('ann@example.com')).info.userName).toBe('ann')
  expect(readdirSync(join(data, 'uploads'))).not.toContain(String(file))
})

test('signing in while another account is being removed still restores the account', async () => {
  vi.useFakeTimers({ toFake: ['Date', 'setInterval', 'clearInterval'] })
  onTestFinished(() => { vi.useRealTimers() })
  const { db, person, signIn } = await testServer({ accessSeconds: 3 * week })
  const [ann, bob] = [await person('ann@example.com'), await person('bob@example.com')]
  db.run(sql`insert into client (workspace, user, data) select workspace, user.id, '{}' from user, json_each(${Array(1500).fill(0)}) where user.id = 1`)
  await bob.api('POST client', { name: 'Of Bob' })
  for (const { api } of [ann, bob]) await api('POST deletealluserdata')
  vi.setSystemTime(Date.now() + week + 1000)
  vi.advanceTimersByTime(3600_000)
  expect((await signIn('bob@example.com')).data.accountKept).toBe(true)
  await vi.waitFor(() => expect(db.get(sql`select 1 from leaving`)).toBeUndefined())
  expect(db.all(sql`select data ->> 'name' as name from client`)).toEqual([{ name: 'Of Bob' }])
})

test('a business disappears from public pages when its last owner deletes the account, and comes back when an owner signs in', async () => {
  const { db, api, person, employ, signIn } = await testServer()
  const [ann, bob, visitor] = [await person('ann@example.com'), await person('bob@example.com'), await person('zoe@example.com')]
  await ann.api('PUT showroomsettings', { name: 'Roy Painting', published: true, publishedOnDirectory: true, city: 'Ottawa', country: 'CA' })
  employ(bob, ann, {}, TeamRole.Owner)
  const { data: client } = await ann.api('POST client', { name: 'Feld', email: 'feld@example.com' })
  await ann.api('POST share', { action: ShareAction.ShareScheduleEmail, clientId: client.id, email: 'feld@example.com', subject: 'Visit', body: '' })
  const { share } = db.get<{ share: string }>(sql`select share from schedule`)!
  const { data: request } = await visitor.api('POST project', { typeId: ProjectType.BidRequest, name: 'Paint a room' })
  const stands = async () => [
    (await api('GET showroom/1')).data.name, (await api('GET banner?filter=roy')).data.total, (await api(`GET schedule/${share}`)).data.slots.length > 0,
    (await visitor.api('PUT request', { projectId: request.id, requests: [{ businessId: 1 }] })).status,
  ]
  const [there, gone] = [['Roy Painting', 1, true, 200], [undefined, 0, false, 400]]
  await ann.api('POST deletealluserdata')
  expect(await stands()).toEqual(there)
  await bob.api('POST deletealluserdata')
  expect(await stands()).toEqual(gone)
  expect((await visitor.api('POST request', { projectId: request.id })).status).toBe(400)
  await signIn('ann@example.com')
  expect(await stands()).toEqual(there)
})
