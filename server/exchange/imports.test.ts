/*
 * Runs imports from the upload of a file to the records that the API shows afterwards. Each test
 * starts its own server with `importer`, uploads text or bytes, and imports the stored file by its
 * id with one column type for each column. Many tests import a list a second time, since the
 * difficult part is which records are found again, which fields are written, and which corrections
 * stay. Importing the same id again differs from uploading the same content again, which makes
 * another entry in the list of uploads.
 */
import { expect, test, vi } from 'vitest'
import { AccessRight, TeamRole } from '../../model/accessRights'
import { ImportColumn, importColumns, type ImportKind, type ImportPreview } from '../../model/exchange'
import { sql } from '../core/database'
import { startRights } from '../core/rights'
import { testServer } from '../testServer'

/**
 * Renamed because a constant called Date would hide the global one in this module.
 */
const { Name, Price, Quantity, ElementName, Date: Day, Amount, UniqueId } = ImportColumn
const { Tel1, AddressLine1, City, Comment, ContactName, ContactEmail, Email, Desc, Shelfcode } = ImportColumn
/**
 * Writes each character as one byte. An accented letter before a plain one is then invalid UTF-8,
 * which makes the reader fall back to Windows-1252, where byte 80 is the euro sign.
 */
const latin = (text: string) => Buffer.from(text, 'latin1')

/** Starts a server with a user who imports files: `upload` sends a file, `take` imports it with these columns, and `bring` does both. */
async function importer(options = {}) {
  // The upload goes through fetch and so needs a real port; with 0, the system picks a free one.
  const server = await testServer({ port: 0, ...options })
  const ann = await server.person('ann@example.com')

  async function upload(content: string | Buffer, who = ann) {
    const form = new FormData()
    form.append('file', new Blob([content as BlobPart]), 'list.csv')
    const answer = await fetch(`${server.url}/vostrand/api/upload/productlist?preview=1`, {
      method: 'POST', body: form, headers: { authorization: `Bearer ${who.info.access_token}` },
    })
    return { status: answer.status, data: await answer.json() as ImportPreview & { errorMsg?: string } }
  }
  // The position in `types` is the position of the column in the file, and 0 skips a column. `sep`
  // stays a comma even for files with semicolons, because the reader finds the separator itself.
  // `more` comes last, so it can replace any of these defaults.
  const take = (id: number, importType: ImportKind, types: number[], more = {}, who = ann) => who.api(`POST import/${id}`, {
    importType, accessRight: 1, sep: ',', header: true, cols: types.map((type, pos) => ({ pos, type })), ...more,
  })
  // A refused upload has no id to import, so its answer is returned instead. Tests can then check
  // the status without knowing which of the two steps refused the file.
  async function bring(content: string | Buffer, importType: ImportKind, types: number[], who = ann) {
    const arrival = await upload(content, who)
    return arrival.status === 200 ? take(arrival.data.id, importType, types, {}, who) : arrival
  }
  const clients = async () => (await ann.api('GET clients')).data.all.items as Record<string, unknown>[]
  const items = async () => (await ann.api('POST product', { search: '' })).data.items as { label: string, description?: string, value: Record<string, unknown> }[]
  return { ...server, ann, upload, take, bring, clients, items }
}

test('imports a French client list with accents; importing it again writes only differences, keeps corrections and creates no duplicates', async () => {
  const { ann, upload, take, bring, clients } = await importer()
  const types = [UniqueId, Name, City, Tel1, Comment, ContactName]
  // The second client has no code, and its name holds the separator, doubled quotation marks and a
  // line break within one quoted cell. Splitting the text at line ends would tear it apart.
  const file = latin('Code;Nom;Ville;Téléphone;Note;Contact\r\nC-1;Élodie Keller;Laval;450 555-0110;Sonnez deux fois;Luc\r\n;"Toitures ""Roy"";\r\net fils";Québec;;;\r\n')
  const { data: { id, type, lines } } = await upload(file)
  expect({ type, lines }).toEqual({ type: 'productlist', lines: [
    ['Code', 'Nom', 'Ville', 'Téléphone', 'Note', 'Contact'], ['C-1', 'Élodie Keller', 'Laval', '450 555-0110', 'Sonnez deux fois', 'Luc'],
    ['', 'Toitures "Roy";\r\net fils', 'Québec', '', '', ''],
  ] })
  expect(await take(id, 'clientlist', types)).toMatchObject({ status: 200 })
  const [elodie, roy] = await clients()
  expect([elodie.name, elodie.city, roy.name]).toEqual(['Élodie Keller', 'Laval', 'Toitures "Roy";\r\net fils'])
  const notes = async () => (await ann.api(`GET comment/client/${elodie.id}`)).data.map(({ body }: { body: string }) => body)
  const contacts = async () => (await ann.api(`GET clients?parentClientId=${elodie.id}&typeId=1`)).data.all.items
  expect([await notes(), (await contacts()).map(({ name }: { name: string }) => name)]).toEqual([['Sonnez deux fois'], ['Luc']])

  // The three imports that follow all bring the old number, 450 555-0110. It equals the value of
  // the last import, so the corrected 0999 stays, while the city changes from Laval to Montréal.
  await ann.api(`PUT client/${elodie.id}?modified=tel1`, { tel1: '450 555-0999' })
  await take(id, 'clientlist', types)
  await bring(file, 'clientlist', types)
  await bring(latin('Code;Nom;Ville;Téléphone;Note;Contact\nC-1;Élodie Keller;Montréal;450 555-0110;Sonnez;Luc'), 'clientlist', types)
  // The last list doesn't name the second client any more, which is no reason to delete it.
  expect(await clients()).toMatchObject([{ id: elodie.id, city: 'Montréal', tel1: '450 555-0999' }, { id: roy.id }])
  expect([await notes(), (await contacts()).length]).toEqual([['Sonnez'], 1])

  const { data: lists } = await ann.api('GET upload/imports')
  // One upload and two calls of `bring` make three entries, the newest first.
  expect(lists).toMatchObject([{ name: 'list.csv' }, { name: 'list.csv' }, { id, name: 'list.csv' }])
  expect((await ann.api(`GET import/${id}`)).data).toMatchObject({ id, lines, import: { importType: 'clientlist', cols: types.map((type, pos) => ({ pos, type })) } })
  // Deleting an upload removes only the file from the list: both clients made from it remain.
  expect((await ann.api(`DELETE upload/${id}`)).status).toBe(200)
  expect([(await ann.api(`GET import/${id}`)).status, (await clients()).length]).toEqual([404, 2])
})

test('a newer client list updates the clients that it names again, also without ids', async () => {
  const { ann, bring, clients } = await importer()
  // This client was never imported, so there are no values of a last import to compare with.
  await ann.api('POST client', { name: 'Eve', email: 'eve@example.com', city: 'Laval' })
  const types = [Name, Email, Tel1, City]
  await bring('Name,E-mail,Phone,City\nAnn Roy,ann@example.com,4505550110,Laval\nBo,,4505550111,\nBo,,4505550112,\nCy,,,', 'clientlist', types)
  // The list is sorted by name, so the two clients called Bo come between the first and Cy.
  const [roy, , , cy] = await clients()
  await ann.api(`PUT client/${roy.id}?modified=tel1`, { tel1: '4505550199' })
  await ann.api(`PUT client/${cy.id}?modified=name`, { name: 'Cyrus' })
  // The first line differs in case from the stored name and is found by its mail address. The last
  // one names the client that was added by hand.
  await bring('Name,E-mail,Phone,City\nann roy,ann@example.com,4505550110,Québec\nBo,,4505550112,Québec\nBo,,4505550113,\nCy,,,\nEve,eve@example.com,4505550115,Québec', 'clientlist', types)
  const shown = async () => (await clients()).map(({ name, tel1, city }) => [name, tel1, city])
  // Of the lines for Bo, 0112 fits a client and brings it the city, while 0113 fits none and makes
  // a third Bo. Cyrus is found by Cy, the name that the last import gave him. Eve gets the phone
  // number that she lacked, but keeps her own city.
  const all = [
    ['ann roy', '4505550199', 'Québec'], ['Bo', '4505550111', null], ['Bo', '4505550113', null], ['Bo', '4505550112', 'Québec'],
    ['Cyrus', null, null], ['Eve', '4505550115', 'Laval'],
  ]
  expect(await shown()).toEqual(all)
  // People with the same name stay apart, also at the same address or phone number.
  await bring('Name,E-mail,Phone\nEve,junior@example.com,4505550115\nCy,cy@example.com,', 'clientlist', [Name, Email, Tel1])
  // Six clients and two new ones. The second Eve shares the phone number 0115 but has another mail
  // address, and the new Cy has an address while Cyrus has none.
  expect(await shown()).toHaveLength(8)
})

test('a list that knows less about a client removes nothing', async () => {
  const { bring, clients } = await importer()
  await bring('Id,Name,E-mail,Phone\n7,Ann Roy,ann@example.com,4505550110', 'clientlist', [UniqueId, Name, Email, Tel1])
  // Without an id, the client is found by what remains, name and phone number. The empty mail cell
  // must not erase the stored address, and the single result shows that no duplicate was made.
  await bring('Name,E-mail,Phone\nAnn Roy,,4505550110', 'clientlist', [Name, Email, Tel1])
  expect(await clients()).toMatchObject([{ email: 'ann@example.com' }])
})

test('a client with several lines in a list gets the contact and the comment of each', async () => {
  const { ann, bring, clients } = await importer()
  const types = [UniqueId, Name, ContactName, Comment, Tel1]
  // Both lines have the id 7 and so belong to one client, although each names another contact and
  // comment.
  await bring('Id,Name,Contact,Note,Phone\n7,Roy Inc.,Luc,Ring,\n7,Roy Inc.,Zoë,Knock,4505550110', 'clientlist', types)
  const [{ id }] = await clients()
  const contacts = async () => (await ann.api(`GET clients?parentClientId=${id}&typeId=1`)).data.all.items as Record<string, unknown>[]
  const [luc] = await contacts()
  await ann.api(`PUT client/${luc.id}?modified=email`, { email: 'luc@example.com' })
  // In another order, each contact keeps the address that was added by hand.
  await bring('Id,Name,Contact,Note,Phone\n7,Roy Inc.,Zoë,Knock,4505550111\n7,Roy Inc.,Luc,Ring,', 'clientlist', types)
  // The number is only on the line with Zoë, which is last in one list and first in the other. The
  // empty cell of the other line doesn't erase it in either order.
  expect(await clients()).toMatchObject([{ tel1: '4505550111' }])
  expect((await contacts()).map(({ name, email }) => [name, email])).toEqual([['Luc', 'luc@example.com'], ['Zoë', undefined]])
  const comments = (await ann.api(`GET comment/client/${id}`)).data.map(({ body }: { body: string }) => body)
  expect(comments.sort()).toEqual(['Knock', 'Ring'])
})

test('a client with a line for each address keeps the first, and gets the others as properties', async () => {
  const { ann, bring, clients } = await importer()
  const types = [UniqueId, Name, AddressLine1, City, Tel1, Email]
  // The first line has no address, so 1 Main St from the second becomes that of the client. The
  // third has a different address and becomes a property with its own phone number, but its mail
  // address goes to the client, which had none.
  const file = 'Id,Name,Address,City,Phone,E-mail\n7,Roy Inc.,,,4505550110,\n7,Roy Inc.,1 Main St,Laval,,\n7,Roy Inc.,9 Mill Rd,Québec,4185550111,roy@example.com'
  await bring(file, 'clientlist', types)
  // One more line changes the hash of the file, so its lines can't be recognized by hash and line
  // number. Still, Mill Rd must not become a second property.
  await bring(`${file}\n8,Zoë,2 Oak St,Laval,,`, 'clientlist', types)
  const [roy, ...others] = await clients()
  // The property isn't among the clients: the only other one is the client with the id 8.
  expect([roy, others.length]).toMatchObject([{ addressLine1: '1 Main St', city: 'Laval', tel1: '4505550110', email: 'roy@example.com' }, 1])
  const { items } = (await ann.api(`GET clients?parentClientId=${roy.id}`)).data.all
  expect(items).toMatchObject([{ addressLine1: '9 Mill Rd', city: 'Québec', tel1: '4185550111' }])
})

test('contacts without a name, on several lines of a client, are all kept', async () => {
  const { ann, bring, clients } = await importer()
  // The second round has to find both contacts by their mail addresses, as there is no name to go
  // by. The repeated third line adds nothing in either round.
  for (const _again of [1, 2]) {
    await bring('Id,Name,Contact email\n7,Roy Inc.,luc@example.com\n7,Roy Inc.,zoe@example.com\n7,Roy Inc.,zoe@example.com', 'clientlist', [UniqueId, Name, ContactEmail])
    const [{ id }] = await clients()
    const { items } = (await ann.api(`GET clients?parentClientId=${id}&typeId=1`)).data.all
    expect(items.map(({ email }: { email: string }) => email).sort()).toEqual(['luc@example.com', 'zoe@example.com'])
  }
})

test('people without a name in an address book are named after their mail address or phone number', async () => {
  const { bring, clients } = await importer()
  // Two columns of the type Name are joined to “Ann Roy”. Where both are empty, the mail address
  // is preferred to the phone number, so only the last line is named after its number.
  await bring('First,Last,Phone,E-mail\nAnn,Roy,4505550110,\n,,4505550111,bo@example.com\n,,4505550112,', 'clientlist', [Name, Name, Tel1, Email])
  expect((await clients()).map(({ name }) => name)).toEqual(['4505550112', 'Ann Roy', 'bo@example.com'])
})

test('a client list from another program, with its own ids, finds clients that exist already', async () => {
  const { bring, clients } = await importer()
  await bring('Name\nCy\nDee', 'clientlist', [Name])
  // The list has two lines for Cy but only one such client exists: one line takes it over, and the
  // other makes a new one. After this, the ids are known.
  await bring('No.,Name\n7,Cy\n8,Cy\n9,Dee', 'clientlist', [UniqueId, Name])
  // The name has changed, so only the id 9 can lead to the existing client.
  await bring('No.,Name\n9,Dee Roy', 'clientlist', [UniqueId, Name])
  expect((await clients()).map(({ name }) => name)).toEqual(['Cy', 'Cy', 'Dee Roy'])
})

test('imports items with decimal commas; a newer list updates items with the same name, and keeps several items with one name apart', async () => {
  const { ann, bring, items } = await importer()
  await ann.api('POST customItem', { label: 'Nails', customItemPrice: 3, description: 'Galvanized', accessRight: 1 })
  const types = [Name, Price, Desc, Shelfcode]
  // The quotation mark for inches isn't escaped, and the first price has a space for thousands, a
  // decimal comma and a euro sign. The last line fits the item made by hand in spite of its case;
  // its empty description leaves “Galvanized” in place.
  await bring(latin('Article;Prix;Description;Code\nBoard 12" wide;1 234,50 \x80;Pine;A1\nBoard 12" wide;8,00;Cedar;A2\nnails;4,25;;'), 'productlist', types)
  const shown = async () => (await items()).map(({ label, description, value }) => [label, value.estimatedUnitPrice, description])
  expect(await shown()).toEqual([['Board 12" wide', 8, 'Cedar'], ['Board 12" wide', 1234.5, 'Pine'], ['nails', 4.25, 'Galvanized']])
  const [, , nails] = await items()
  // After this, the item has neither the name nor the price of the list. It is found by “nails”,
  // its name in the last import, and 4,25 is no news compared with that import, so 6 stays.
  await ann.api(`PUT customItem/${nails.value.customItemId}?modified=label|customItemPrice`, { label: 'Long nails', customItemPrice: 6 })
  await bring('Article;Prix;Description;Code\nBoard 12" wide;1 300,00;Pine;A1\nBoard 12" wide;9,00;Cedar;A2\nnails;4,25;;\nScrews;2,00;;', 'productlist', types)
  // Names and prices that were corrected after the last import stay.
  expect(await shown()).toEqual([
    ['Board 12" wide', 9, 'Cedar'], ['Board 12" wide', 1300, 'Pine'], ['Long nails', 6, 'Galvanized'], ['Screws', 2, null]])
  // The second item is the board of pine. Its code shows that the two boards with one name weren't
  // mixed up when their prices changed.
  const [, { value: { customItemId } }] = await items()
  expect((await ann.api(`GET customItem/${customItemId}`)).data).toMatchObject({ shelfcode: 'A1', accessRight: 1 })
})

test('imported items are found by their code, in whichever column it was imported', async () => {
  const { ann, bring } = await importer()
  await bring('Code,Name\nSOL-10,Slate', 'productlist', [Shelfcode, Name])
  await bring('Code,Name\nSOL-20,Granite', 'productlist', [UniqueId, Name])
  // The search ignores case, and also finds a part of a code: “l-20” is in the middle of SOL-20.
  const find = async (search: string) => (await ann.api('POST product', { search })).data.items.map(({ label }: { label: string }) => label)
  expect([await find('sol-10'), await find('l-20')]).toEqual([['Slate'], ['Granite']])
})

test.each([UniqueId, Shelfcode])('a list whose codes were changed by a spreadsheet updates the same items, which keep their codes (column %i)', async (code) => {
  const { ann, bring, items } = await importer()
  const types = [code, Name, Price]
  await bring('UPC,Name,Price\n071234500011,Granite,5\n071234500028,Marble,6\n00457,Slate,7', 'productlist', types)
  // A spreadsheet shows both long codes as 7.12345E+10, so only the names can tell Granite and
  // Marble apart. 00457 has become 457, which counts as the same code.
  await bring('UPC,Name,Price\n7.12345E+10,Granite,8\n7.12345E+10,Marble,9\n457,Slate,10', 'productlist', types)
  expect((await items()).map(({ label, value }) => [label, value.estimatedUnitPrice])).toEqual([['Granite', 8], ['Marble', 9], ['Slate', 10]])
  // Searching for the complete codes proves that the shortened ones weren't written over them.
  for (const search of ['071234500028', '00457']) expect((await ann.api('POST product', { search })).data.items).toHaveLength(1)
})

test('a newer list hides no items from colleagues, unless the user has chosen that', async () => {
  const { upload, take, bring, items } = await importer()
  await bring('Name,Price\nSlate,5', 'productlist', [Name, Price])
  const { data: { id } } = await upload('Name,Price\nSlate,6\nGranite,7')
  const access = async () => (await items()).map(({ label, value }) => [label, value.estimatedUnitPrice, value.accessRight])
  // The second time stands for a lost response, or for a corrected column.
  for (const _again of [1, 2]) {
    // 0 applies to Granite, which is new. Slate was imported with 1 before and keeps it, as the
    // value may be just what the form was sent with.
    await take(id, 'productlist', [Name, Price], { accessRight: 0 })
    expect(await access()).toEqual([['Granite', 7, 0], ['Slate', 6, 1]])
  }
  // Sending 1 and then 0 for the same file is a change of the setting, and so a choice: now Slate
  // gets 0 as well.
  for (const accessRight of [1, 0]) await take(id, 'productlist', [Name, Price], { accessRight })
  expect(await access()).toEqual([['Granite', 7, 0], ['Slate', 6, 0]])
})

test('a file becomes one invoice with sections, and updates it as long as it is a draft; after that, it becomes another one', async () => {
  const { ann, upload, take } = await importer()
  const { data: { id } } = await upload('What,Where,Pieces,Each,Other\nBoards,Deck,3,12.50,2\nNails,Deck,,4.00,3\nPaint,Shed,2,30.00,4')
  const draw = async () => {
    const { data } = await ann.api('GET invoices')
    const { data: { items } } = await ann.api(`GET shoppingitem?projectId=${data.all.items[0].id}`)
    // Lines with the product id 0 are headings of sections and are shown by their group name, the
    // others by name, quantity and price. So the order of the list also shows which section a line
    // is in.
    return { count: data.all.items.length, id: data.all.items[0].id, lines: items.map((line: Record<string, unknown>) =>
      (line.productId === 0 ? line.groupName : [line.name, line.customQuantity, line.customPrice])) }
  }
  await take(id, 'importinvoice', [Name, ElementName, Quantity, Price])
  const made = await draw()
  expect(made).toMatchObject({ count: 1, lines: ['Deck', ['Boards', 3, 12.5], ['Nails', 1, 4], 'Shed', ['Paint', 2, 30]] })
  // The quantity now comes from the fifth column, and the third is skipped. The same document has
  // to change from 3, 1 and 2 pieces to 2, 3 and 4, where the 1 stood for an empty cell.
  await take(id, 'importinvoice', [Name, ElementName, 0, Price, Quantity])
  expect(await draw()).toMatchObject({ count: 1, id: made.id, lines: ['Deck', ['Boards', 2, 12.5], ['Nails', 3, 4], 'Shed', ['Paint', 4, 30]] })
  // With this status, the invoice is no longer a draft, so the next import must leave it alone and
  // make a second one.
  await ann.api(`PUT project/${made.id}?modified=status`, { status: 1 })
  await take(id, 'importinvoice', [Name, ElementName, Quantity, Price])
  expect(await draw()).toMatchObject({ count: 2, lines: ['Deck', ['Boards', 3, 12.5], ['Nails', 1, 4], 'Shed', ['Paint', 2, 30]] })
})

test('imported transactions are expenses and incomes that wait for validation; a wrong amount column can be corrected by a second import', async () => {
  const { ann, upload, take } = await importer()
  // The days of a file are those of the business, also while its owner travels.
  await ann.api('PUT user', { timeZone: 'America/New_York' })
  await ann.api('PUT showroomsettings', { name: 'Ann' })
  await ann.api('PUT user', { timeZone: 'Pacific/Auckland' })
  // The second name has the apostrophe that exported files put before an equals sign; it is
  // removed on import. The amounts are first taken from the Balance column by mistake.
  const { data: { id } } = await upload('Date,Name,Balance,Amount\n12/31/2025,Fuel,100.00,-82.10\n01/02/2026,"\'=Transfer",1350.00,1250.00')
  const list = async () => (await ann.api('GET transactions')).data.found.items.map((row: Record<string, unknown>) =>
    [String(row.date).slice(0, 10), row.name, row.value ?? row.amount, row.typeId, row.validated])
  await take(id, 'importtransactions', [Day, Name, Amount])
  expect(await list()).toHaveLength(2)
  // −82.10 makes Fuel an expense of 82.10, and 1250.00 is an income. There are still two entries,
  // so nothing made from the balances is left beside them.
  await take(id, 'importtransactions', [Day, Name, 0, Amount])
  expect(await list()).toEqual([['2026-01-02', '=Transfer', 1250, 0, false], ['2025-12-31', 'Fuel', 82.1, 1, false]])
  // Some banks have two columns for the amount: money spent and money received.
  const { data: { id: other } } = await upload('Date;Libellé;Débit;Crédit\n13/02/2026;Essence;82,10;0,00\n14/02/2026;Virement;;1 250,00')
  // The 0,00 next to 82,10 counts as an empty cell; otherwise, the line would have two amounts and
  // be refused. Neither amount has a sign, so the column decides between expense and income.
  await take(other, 'importtransactions', [Day, Name, Amount, Amount])
  expect((await list()).slice(0, 2)).toEqual([['2026-02-14', 'Virement', 1250, 0, false], ['2026-02-13', 'Essence', 82.1, 1, false]])
  // There are no column names, so the first line is data, but it only states a balance and has no
  // amount: 2 of 3 lines count. A dollar sign with a dash means nothing spent or received.
  const { data: { id: plain } } = await upload('03/01/2026,Balance on March 1,,,1082.10\n03/13/2026,Fuel, $82.10 , $-   ,1000.00\n03/14/2026,Transfer, $-   , $50.00 ,1050.00')
  expect((await take(plain, 'importtransactions', [Day, Name, Amount, Amount])).data).toEqual({ count: 2 })
  expect((await list()).slice(0, 2)).toEqual([['2026-03-14', 'Transfer', 50, 0, false], ['2026-03-13', 'Fuel', 82.1, 1, false]])
  // An entry that lacks its date or amount isn't left out in silence.
  for (const last of [',Coffee,4.00,,', '03/14/2026,Transfer,,50.00,1050.00']) {
    const { data: { id } } = await upload(`Date,Name,Debit,Credit,Balance\n03/13/2026,Fuel,82.10,,1000.00\n${last}`)
    // The first case has no date. In the second, the money is in the Credit column, which isn't
    // imported here, so the line seems to have no amount.
    expect(await take(id, 'importtransactions', [Day, Name, Amount])).toMatchObject({ status: 400 })
  }
  // This is the first file again, with Balance and Amount both taken as amounts. One line can't
  // have two, and the message shows both so that the user recognizes the wrong column.
  expect((await take(id, 'importtransactions', [Day, Name, Amount, Amount])).data.errorMsg).toContain('“100.00 / -82.10” is not an amount')
})

test('in English, the country of the business decides whether the day or the month comes first', async () => {
  const { ann, bring } = await importer()
  await ann.api('PUT user', { timeZone: 'Europe/London' })
  // 03/04 is valid either way and the file has no other date to settle it, so London makes it 3
  // April.
  await bring('Date,Name,Amount\n03/04/2024,Fuel,-82.10', 'importtransactions', [Day, Name, Amount])
  expect((await ann.api('GET transactions')).data.found.items[0].date).toContain('2024-04-03')
})

test('a line that can\'t be read stops the whole import, and the error names the first one', async () => {
  const { bring, items } = await importer()
  const cases: [string, number[], string][] = [
    ['A,B,C\n1,2,3\n1,2\n,3\n', [Name], 'Line 3 can’t be read: it has 2 columns, the others have 3.'],
    ['A,B\n1,2\n"1,2\n1,2\n', [Name], 'Line 3 can’t be read: a quotation mark isn’t closed.'],
    ['A,B\n1,2\n\n,2\n', [Name], 'Line 4 can’t be read: “Name” is empty.'],
    ['A,B\nx,2.50\ny,two', [Name, Price], 'Line 3 can’t be read: “two” is not an amount.'],
    ['A,B\nx,1234567890', [Name, Price], 'Line 2 can’t be read: “1234567890” is not an amount.'],
    [`A,B\n${'x'.repeat(256)},2`, [Name], 'Line 2 can’t be read: “Name” has more than 255 characters.'],
  ]
  for (const [file, types, reason] of cases) {
    expect(await bring(file, 'productlist', types)).toMatchObject({ status: 400, data: { errorMsg: `${reason} Nothing was imported.` } })
  }
  // The first text is a single cell longer than the 250,000 characters allowed for a line. The
  // second is short, but its 2000 commas make 2001 columns, and 1000 is the limit.
  for (const endless of ['x'.repeat(300_000), 'a,'.repeat(2000)]) {
    expect(await bring(endless, 'productlist', [Name])).toMatchObject({ status: 400, data: { errorMsg: expect.stringMatching(/^This is not a CSV file/) } })
  }
  // Empty lines count for the maximum, too.
  expect((await bring(`A,B\n1,2${'\n,'.repeat(200_000)}`, 'productlist', [Name])).status).toBe(413)
  // Several of the refused files have a good line before the bad one, and it must not have been
  // imported either.
  expect(await items()).toEqual([])
})

test('an import that was interrupted is marked, and another one adds the missing lines without creating duplicates', async () => {
  const { ann, db, upload, take, bring, clients } = await importer()
  const lines = Array.from({ length: 800 }, (_, i) => `Client ${i},450555${1000 + i}`)
  const { data: { id } } = await upload(['Name,Phone', ...lines].join('\n'))
  const isPartial = async () => (await ann.api('GET upload/imports')).data.map((list: { isPartial: number }) => list.isPartial)
  // Lets the database fail at the very last of the 800 clients, when many others have been saved
  // already.
  db.run(sql`create trigger full before insert on client when new.found like 'client 799%' begin select raise(abort, 'disk full'); end`)
  // The failure is logged as an error, which is expected here and would only clutter the output of
  // the tests.
  const log = vi.spyOn(console, 'error').mockImplementation(() => {})
  expect((await take(id, 'clientlist', [Name, Tel1])).status).toBe(500)
  log.mockRestore()
  expect(await isPartial()).toEqual([1])
  const count = () => db.get<{ count: number }>(sql`select count(*) as count from client`)!.count
  // The lines before the failure aren't rolled back, which is why the upload has to be marked as
  // partial.
  expect(count()).toBeGreaterThan(400)

  db.run(sql`drop trigger full`)
  // A different file, so the clients saved before can't be found by hash and line number, but only
  // by their data.
  await bring(['Name,Phone,City', ...lines.map((line) => `${line},Laval`)].join('\n'), 'clientlist', [Name, Tel1, City])
  await take(id, 'clientlist', [Name, Tel1])
  expect([count(), await isPartial()]).toEqual([800, [0, 0]])
  // The list returns 100 clients at a time, so the total above is counted in the database. The
  // cities stay, although the last import had no column for them.
  expect(await clients()).toMatchObject(Array(100).fill({ city: 'Laval' }))
})

test('files that are no lists are refused; without column names, the first line is imported, too', async () => {
  const { ann, upload, bring, clients } = await importer()
  // The last one begins like a ZIP archive, and its control characters give it away. No refused
  // file may appear among the uploads afterwards.
  for (const file of ['', ' \n', Buffer.from('PK\x03\x04\0\0')]) expect(await upload(file)).toMatchObject({ status: 400, data: { errorMsg: expect.stringContaining('not a CSV') } })
  expect((await ann.api('GET upload/imports')).data).toEqual([])
  // The line with the separator is dropped. The next one has a mail address and so is data,
  // although the import says that there is a header.
  await bring('sep=;\r\nAnn;ann@example.com;Laval\nBo;bo@example.com;Laval', 'clientlist', [Name, Email, City])
  // The byte order mark at the beginning tells the reader that this is UTF-16.
  await bring(Buffer.from('\uFEFFName\tPhone\nZoë\t4505550110', 'utf16le'), 'clientlist', [Name, Tel1])
  // Row 17 begins the second block of Excel, in which the last column is empty.
  await bring(`Name,Phone,City${'\n,,'.repeat(15)}\nCy,4505550111`, 'clientlist', [Name, Tel1, City])
  expect((await clients()).map(({ name }) => name)).toEqual(['Ann', 'Bo', 'Cy', 'Zoë'])
})

test('titles above the column names aren\'t imported', async () => {
  const { upload, take, clients, bring, items } = await importer()
  const { data: { id, lines } } = await upload('Roy, Inc.\nClient list\n\nCustomer;Phone;E-mail\nAnn;4505550110;\nBo;;bo@example.com')
  // The preview begins with the column names: the lines above have fewer cells filled, and are
  // taken for titles.
  expect(lines[0]).toEqual(['Customer', 'Phone', 'E-mail'])
  await take(id, 'clientlist', [Name, Tel1, Email])
  expect((await clients()).map(({ name }) => name)).toEqual(['Ann', 'Bo'])

  // The commas of title and prices don't separate columns.
  await bring('Roy, Inc.;\nName;Price\nBoard;12,50\nNails;4,25', 'productlist', [Name, Price])
  expect((await items()).map(({ label, value }) => [label, value.estimatedUnitPrice])).toEqual([['Board', 12.5], ['Nails', 4.25]])
  // Full lines above the names of the columns are no titles, as in a list that was sorted together with its headings.
  await bring('Cy,4505550111\nName,Phone\nZoë,4505550112', 'clientlist', [Name, Tel1])
  expect((await clients()).map(({ name }) => name)).toContain('Cy')
})

test('members need the right to the records that they import, and can\'t open files of others', async () => {
  const { ann, person, employ, upload, take, bring } = await importer()
  const bob = await person('bob@example.com')
  // The three kinds of import below meet three different rights: read-only isn't enough for items,
  // while being limited to one's own records is enough to add a client.
  employ(bob, ann, { items: AccessRight.ReadOnly, clients: AccessRight.UserOnly, invoices: AccessRight.Hidden })
  const { data: { id } } = await upload('Name\nBoard')
  // Bob gets 404 rather than 403, the same answer as for a file that doesn't exist.
  expect((await take(id, 'clientlist', [Name], {}, bob)).status).toBe(404)
  const statuses = []
  for (const kind of ['productlist', 'clientlist', 'importinvoice'] as const) statuses.push((await bring('Name\nBoard', kind, [Name], bob)).status)
  expect(statuses).toEqual([403, 200, 403])
  // An item list needs a column for the name, and an unknown kind of import is refused in the same
  // way.
  expect([(await take(id, 'productlist', [Price])).status, (await take(id, 'projectlist' as never, [Name])).status]).toEqual([400, 400])
  // An accountant may not change clients and items, but brings the statements of the bank.
  employ(bob, ann, startRights(TeamRole.Accountant))
  expect((await bring('Date,Name,Amount\n2026-01-02,Fuel,-82.10', 'importtransactions', [Day, Name, Amount], bob)).status).toBe(200)
})

test('an exported client list can be edited and imported again', async () => {
  const { ann, bring, clients } = await importer()
  // Name and phone number begin with characters that a spreadsheet takes for a formula. The export
  // puts an apostrophe before such texts, and the import has to remove it again, or else the
  // client would change.
  const { data: { id } } = await ann.api('POST client', { name: '=Roof & "Sons"', tel1: '+1 450 555-0110', city: 'Laval' })
  await ann.api('POST client', { name: 'Luc', tel1: '450 555-0111', parentClientId: id, typeId: 1 })
  await ann.api(`POST comment/client/${id}`, { body: 'Ring twice' })
  await bring('Id,Name\n=C1,Ann', 'clientlist', [UniqueId, Name])
  const { data: file, headers } = await ann.api('GET export/client/client.csv?sendNotification=true', undefined, { 'accept-language': 'fr' })
  expect([headers['x-filename'], file.split('\n')[0]]).toEqual([expect.stringMatching(/^client-.*csv$/),
    '\uFEFFUniqueId;Nom;Adresse;Adresse, ligne 2;Ville;Province ou État;Country;Code postal;Téléphone;Téléphone 2;Téléphone 3;Courriel;Commentaire;ContactName;ContactPhone;ContactEmail'])
  expect(file).toMatch(/^'=C1;Ann;/m)
  const before = await clients()

  // The exported columns are in the order of this list, so its ids can serve as column types
  // without any skipped column.
  const types = importColumns.clientlist.map(({ id }) => id)
  await bring(file, 'clientlist', types)
  expect(await clients()).toEqual(before)
  // Each call replaces the first match only. 450 555-0111 is the number of the contact, so that
  // contact must be updated and not added a second time. The emptied cell erases the city, unlike
  // a column that is missing from a list.
  await bring(file.replace('Laval', '').replace('450 555-0111', '450 555-0112').replace(';Ann;', ';Anna;'), 'clientlist', types)
  expect(await clients()).toMatchObject([{ id, name: '=Roof & "Sons"', tel1: '+1 450 555-0110', city: null }, { name: 'Anna' }])
  const { data } = await ann.api(`GET clients?parentClientId=${id}&typeId=1`)
  expect(data.all.items).toMatchObject([{ name: 'Luc', tel1: '450 555-0112' }])
  expect((await ann.api(`GET comment/client/${id}`)).data).toHaveLength(1)
})

test('exported files without a period also contain transactions that wait for validation', async () => {
  const { ann, bring } = await importer()
  await bring('Date,Name,Amount\n2026-01-02,Fuel,-82.10', 'importtransactions', [Day, Name, Amount])
  const fuel = async (query = '') => (await ann.api(`GET export/transaction/transaction.csv${query}`)).data.split('\n').find((line: string) => line.includes('Fuel'))
  // The entry lies within the period asked for, so it is missing from the second file because it
  // waits for validation, not because of its date.
  expect([await fuel(), await fuel('?startDate=2026-01-01&endDate=2026-02-01')]).toEqual([expect.stringContaining('Pending'), undefined])
})
