/*
 * Tests the lists of expenses and incomes, and how single records get into them, through requests
 * to a test server. `business` starts that server and registers an owner, and the tests then
 * create records with `make` and compare short `rows` of a list with what they expect. Other
 * people are added with `person` and given rights with `employ`, so the same address can be asked
 * by someone who may see less. The steps within a test build on each other: later expectations
 * count records, payments and rights that earlier lines have left behind. What no request can
 * bring about, such as a sync that lies days back, is written straight into the database.
 */
import { expect, test } from 'vitest'
import { AccessRight } from '../../model/accessRights'
import { ProjectStatus } from '../../model/documents/projectStatus'
import { ProjectType } from '../../model/documents/projectType'
import type { Server } from '../core/server'
import { sql } from '../core/database'
import { testServer } from '../testServer'
import { bankEntries } from './bank'

/**
 * Hands out the test server with an owner who is signed up, plus two shortcuts. `make` gives back
 * just the data of the answer and doesn't look at its status, so a refused request shows up in a
 * later expectation.
 */
async function business(options = {}) {
  const server = await testServer(options)
  const owner = await server.person('ann@example.com')
  const make = async (address: string, body: object) => (await owner.api(`POST ${address}`, body)).data
  // The mixed list answers under `found`, those of one kind under `all`. An expense has a `value`
  // and an income an `amount`, so both become pairs such as ['Saw', 114.98] and ['Scrap metal',
  // 40].
  const rows = async (list: string, query: object = {}) => {
    const { data } = await owner.api(`GET ${list}?${new URLSearchParams(query as Record<string, string>)}`)
    return (data.all ?? data.found).items.map(({ name, value, amount }: Record<string, unknown>) => [name, value ?? amount])
  }
  return { ...server, owner, make, rows }
}

test('expenses and incomes are in one list, the newest first, and all filters apply to both', async () => {
  const { owner, make, rows, person, employ } = await business()
  // The third tax is switched off and must not count. From 100, the other two give 5 and 9.975,
  // which is rounded to 9.98, together 114.98.
  const taxes = [['GST', 5, true], ['QST', 9.975, true], ['Old', 9, false]]
  await owner.api('PUT tax', { details: taxes.map(([name, rate, enable]) => ({ name, rate, enable })) })
  const tools = await make('expensecategories', { name: 'Tools' })
  const bank = await make('transactionaccounts', { name: 'Bank', openingBalance: 100 })
  const { id: clientId } = await make('client', { name: 'Élodie Roy' })
  const saw = await make('expense?enableTaxes=true', {
    clientId, name: 'Saw', value: 114.98, date: '2026-03-02T10:00:00Z', validated: true, expenseCategoryId: tools.id, accountId: bank.id,
  })
  // The taxes are taken out of the value that was sent: 114.98 holds 100 before taxes. The way of
  // payment wasn't sent and becomes cash.
  expect(saw).toMatchObject({ beforeTaxes: 100, paymentType: 'cash', tax: { details: [{ value: 5 }, { value: 9.98 }] } })
  await make('expense', { name: 'Nails', value: 7, date: '2026-03-04T10:00:00Z' })
  const tip = await make('income', { name: 'Scrap metal', description: 'À vendre', clientId, amount: 40, date: '2026-03-03T10:00:00Z', validated: true, categoryId: tools.id })
  // The records were created in another order than their dates, so this shows that the date
  // decides: March 4, 3 and 2.
  expect(await rows('transactions')).toEqual([['Nails', 7], ['Scrap metal', 40], ['Saw', 114.98]])
  expect(await rows('transactions', { categoryId: tools.id })).toEqual([['Scrap metal', 40], ['Saw', 114.98]])
  // The category -1 stands for records without one.
  expect(await rows('transactions', { categoryId: -1 })).toEqual([['Nails', 7]])
  // The nails were saved without `validated`, which counts as not validated.
  expect(await rows('transactions', { filterValidated: 'false' })).toEqual([['Nails', 7]])
  const third = { startDate: '2026-03-03T00:00:00Z', endDate: '2026-03-03T23:00:00Z' }
  // Case doesn't matter to a search, and it's combined with the two dates, which leave just the
  // income of March 3.
  expect(await rows('transactions', { filter: 'SCRAP', ...third })).toEqual([['Scrap metal', 40]])
  expect(await rows('transactions', { filter: 'a vendre' })).toEqual([['Scrap metal', 40]])
  // The word is in neither record. It is found in the name of the client that both of them name.
  expect(await rows('transactions', { filter: 'élodie' })).toEqual([['Scrap metal', 40], ['Saw', 114.98]])
  expect(await rows('payments')).toEqual([['Scrap metal', 40]])

  // Expenses and incomes are numbered separately, so these two share an id. The change below has
  // `typeId` 0, the payment, and must leave the expense with the same id validated.
  expect(tip.id).toBe(saw.id)
  await owner.api(`PUT transaction/${saw.id}`, { typeId: 0, validated: false })
  expect([(await owner.api(`GET expense/${saw.id}`)).data.validated, (await owner.api(`GET income/${tip.id}`)).data.validated]).toEqual([true, false])
  // Two pages were open at once, and each has changed a part of the expense.
  await owner.api(`PUT expense/${saw.id}?modified=value|beforeTaxes`, { value: 229.95, beforeTaxes: 200 })
  // The second page still knows the old value and sends 114.98 as the amount before taxes. The
  // value of the first page stays, and as there is no tax any more, the amount before taxes
  // follows from it: 229.95.
  expect((await owner.api(`PUT expense/${saw.id}?modified=tax|beforeTaxes`, { tax: null, beforeTaxes: 114.98 })).data).toMatchObject({ value: 229.95, beforeTaxes: 229.95 })
  // An account that records name can't be deleted. A category can: its two records then count as
  // having none, so three are found below instead of one.
  expect((await owner.api(`DELETE transactionaccounts/${bank.id}`)).status).toBe(400)
  await owner.api(`DELETE expensecategories/${tools.id}`)
  expect(await rows('transactions', { categoryId: -1 })).toHaveLength(3)

  // An expense on an invoice is no longer offered for another one. Once the invoice is canceled,
  // the saw is free again, which makes two with the nails.
  const { projectId: invoice } = await make('invoicemaker', { includeExpenses: true, selectedExpenseIds: [saw.id] })
  expect(await rows('expenses', { excludeInvoiced: true })).toEqual([['Nails', 7]])
  await owner.api(`PUT project/${invoice}?modified=status`, { status: ProjectStatus.Canceled })
  expect(await rows('expenses', { excludeInvoiced: true })).toHaveLength(2)

  const helper = await person('bob@example.com')
  employ(helper, owner, { expenses: AccessRight.UserOnly, incomes: AccessRight.Hidden })
  await owner.api(`POST payment/${invoice}`, { amount: 40, paymentType: 'cash' })
  const strange = await person('lee@example.com')
  // Neither the id of a project nor a search may open a way around the rights. The helper has the
  // right to their own expenses but has none, and the stranger belongs to another business.
  for (const query of ['', `?projectId=${invoice}`, '?filter=i']) {
    for (const { api } of [helper, strange]) expect((await api(`GET transactions${query}`)).data.found.items).toEqual([])
  }
  expect([(await helper.api('GET payments')).status, (await helper.api(`PUT transaction/${tip.id}`, { typeId: 0, validated: true })).status]).toEqual([403, 403])
  // To change incomes, members need the right to invoices.
  employ(helper, owner, { invoices: AccessRight.ReadOnly })
  // With the right to read invoices an income can be opened, but not created, changed, deleted or
  // validated. The `typeId` 0 in the body makes the last request aim at the income.
  const asked = [`GET income/${tip.id}`, `PUT income/${tip.id}`, `DELETE income/${tip.id}`, 'POST income', `PUT transaction/${tip.id}`]
  const answers = await Promise.all(asked.map((address) => helper.api(address, { typeId: 0 })))
  expect(answers.map(({ status }) => status)).toEqual([200, 403, 403, 403, 403])
  // Members who only see their own invoices don't see what was paid on the others of a project.
  const { id: project } = await make('project', { typeId: ProjectType.Project })
  // One invoice has no assignee and is paid with 30, the other belongs to the helper and is paid
  // with 20.
  for (const assignee of [null, helper.info.userId]) {
    const { id } = await make('project', { typeId: ProjectType.Invoice, parentProjectId: project, assignee })
    await make(`payment/${id}`, { amount: assignee ? 20 : 30, paymentType: 'cash' })
  }
  employ(helper, owner, { invoices: AccessRight.UserOnly })
  // The total has to be 1 as well, or it would tell the helper that there is another payment. The
  // owner gets both.
  expect((await helper.api(`GET payments?projectId=${project}`)).data.all).toMatchObject({ items: [{ amount: 20 }], total: 1 })
  expect(await rows('payments', { projectId: project })).toHaveLength(2)
})

test('an empty new expense, income or mileage isn\'t listed until it is changed or gets a receipt', async () => {
  const { owner, make, rows, db } = await business()
  const { id: clientId } = await make('client', { name: 'Ann' })
  // `isdraft` creates the record as a draft, which stays out of the lists although it has a client
  // and is validated.
  const begin = async (kind: string) => (await make(`${kind}?isdraft=true`, { clientId, validated: true })).id
  // Counts the lines of the exported file without its header, so an export without records gives
  // 0.
  const file = async (kind: string) => (await owner.api(`GET export/${kind}/${kind}.csv`)).data.trim().split('\n').length - 1
  const told = async () => [await rows('transactions'), await rows('mileages'), await file('expense'), await file('mileage')]
  const [expense, receipt, income, mileage] = [await begin('expense'), await begin('expense'), await begin('income'), await begin('mileage')]
  expect(await told()).toEqual([[], [], 0, 0])

  // Puts a photo into the database without uploading one, so that the request below can attach it
  // by its id.
  db.run(sql`insert into file (id) values (1)`)
  db.run(sql`insert into upload (id, workspace, user, kind, type, file, createdOn) select 1, id, 1, 'photo', 'photo', 1, '' from workspace limit 1`)
  await owner.api(`POST upload/expense?refId=${receipt}&sourceUploadId=1`, {})
  await owner.api(`PUT expense/${expense}?modified=value`, { value: 7 })
  await owner.api(`PUT income/${income}?modified=name`, { name: 'Scrap metal' })
  await owner.api(`PUT mileage/${mileage}?modified=distance`, { distance: 12 })
  // Any of these is enough to end the draft: a receipt, a value, a name or a distance. The expense
  // with just a receipt has neither name nor value, hence the pair of two undefined.
  expect(await told()).toEqual([[['Scrap metal', undefined], [undefined, undefined], [undefined, 7]], [[undefined, undefined]], 2, 1])
})

test('an income that names a document pays it once it has an amount, also after it was moved to another document', async () => {
  const { owner, make } = await business()
  // Makes an invoice over 1 × 100 and shares it, so that it is pending and waits for 100.
  const invoice = async () => {
    const { id } = await make('project', { typeId: ProjectType.Invoice })
    await owner.api(`POST shoppingitem?projectId=${id}`, { customName: 'Deck', customQuantity: 1, customPrice: 100 })
    await make('share', { id, action: 1 })
    return id as number
  }
  const state = async (id: number) => {
    const { status, paidAmount } = (await owner.api(`GET project/${id}`)).data
    return [ProjectStatus[status], paidAmount ?? 0]
  }
  const [one, other] = [await invoice(), await invoice()]
  const income = await make('income', { projectId: one, validated: true })
  expect(await state(one)).toEqual(['Pending', 0])
  // Sends the whole income as it was first answered, with the changes on top. Nothing is carried
  // over from an earlier call, so the amount has to be named again when the income moves to the
  // other invoice.
  const save = (change: object) => owner.api(`PUT income/${income.id}`, { ...income, ...change })
  await save({ amount: 100 })
  expect(await state(one)).toEqual(['Paid', 100])
  // The validation of a payment can't be taken back with one tap: the client would be asked for the money again.
  await owner.api(`PUT transaction/${income.id}`, { typeId: 0, validated: false })
  expect(await state(one)).toEqual(['Paid', 100])
  // While the income pays a document, its amount can't be emptied. Below that works, because the
  // document is taken away in the same request.
  expect((await save({ amount: null })).status).toBe(400)
  await save({ amount: 100, projectId: other })
  // The move takes the payment back from the first invoice, which is pending again with 0 paid,
  // and pays the second.
  expect([await state(one), await state(other)]).toEqual([['Pending', 0], ['Paid', 100]])
  const { data: free } = await save({ amount: null, projectId: null, validated: false })
  expect([free.amount, free.validated, await state(other)]).toEqual([undefined, false, ['Pending', 0]])
  // If the document has no client, the income keeps its own.
  const { id: clientId } = await make('client', { name: 'Ann' })
  expect((await save({ amount: 100, projectId: one, clientId, validated: true })).data).toMatchObject({ projectId: one, clientId })
})

test('transactions from the bank are imported once and wait for validation; only owners and accountants can link a bank', async () => {
  // The feature runs while the server is set up and keeps the entries, so the test can call
  // `syncDaily` with times of its own.
  let entries!: ReturnType<typeof bankEntries>
  const features = [(server: Server) => { entries = bankEntries(server) }]
  const { db, owner, rows, person, employ } = await business({ demoBank: true, features })
  // Mode 0 asks whether a bank is linked and imports nothing, as the empty list below shows. Mode
  // 1 imports.
  const sync = async (mode: number, who = owner) => (await who.api(`GET synctransactions?syncmode=${mode}`)).data
  expect(await sync(1)).toMatchObject({ linked: false, linkToken: expect.any(String) })
  expect((await owner.api('POST synctransactions', { publicToken: 'made up' })).status).toBe(400)
  await owner.api('POST synctransactions', { publicToken: 'trial-bank' })
  expect(await sync(0)).toMatchObject({ linked: true })
  expect(await rows('transactions')).toEqual([])
  await sync(1)
  const first = await rows('transactions', { take: 50, filterValidated: 'false' })
  expect(first).toHaveLength(14)
  expect(first).toContainEqual(['Mill Lane Fuel', 82.1])
  // Money that comes in becomes a payment, money that goes out an expense.
  expect(await rows('payments')).toContainEqual(['Transfer A. Okafor', 1250])
  const { data: { items } } = await owner.api('GET transactionaccounts')
  expect(items.map(({ name }: { name: string }) => name)).toEqual(['Trial Bank 4821', 'Trial Card 0073'])
  const [{ id }] = (await owner.api('GET expenses')).data.all.items
  // A deleted transaction must not come back with the next import: 14 less 1 stays 13.
  await owner.api(`DELETE expense/${id}`)
  await sync(1)
  expect(await rows('transactions', { take: 50 })).toHaveLength(13)
  expect((await owner.api('GET eventlog?type=3002')).data).toHaveLength(2)

  const later = (days: number) => new Date(Date.now() + days * 864e5)
  await entries.syncDaily(later(2))
  // Unless the business has switched on the daily import, it does nothing, even two days later.
  expect(await rows('transactions', { take: 50 })).toHaveLength(13)
  await owner.api('PUT showroomsettings', { name: 'Roy & Sons', autoSyncBankingTransactions: true })
  await entries.syncDaily(later(0.5))
  await entries.syncDaily(later(2))
  expect(await rows('transactions', { take: 50 })).toHaveLength(15)

  const wantsLook = async () => (await owner.api('GET focus')).data.items.map(({ focusType }: { focusType: string }) => focusType)
  // Three days without an import make the start page point to the settings of the bank, until an
  // import succeeds.
  db.run(sql`update bank set syncedOn = ${later(-3)}`)
  expect(await wantsLook()).toEqual(['settings-banking'])
  await sync(1)
  expect(await wantsLook()).toEqual([])

  const helper = await person('bob@example.com')
  employ(helper, owner)
  // Asking for an import is answered with a flag rather than an error, while removing the link is
  // refused with 403.
  expect(await sync(1, helper)).toEqual({ userNotAllowed: true })
  expect((await helper.api('DELETE synctransactions')).status).toBe(403)
  await owner.api('DELETE synctransactions')
  expect(await sync(0)).toMatchObject({ linked: false })
})
