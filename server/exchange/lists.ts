import * as v from 'valibot'
import { toAmount, toCents } from '../../model/cents'
import { clientRecord, ClientStatus, ClientType } from '../../model/client'
import { customItemRecord, ProductType } from '../../model/documents/customItem'
import { ItemAccess } from '../../model/documents/productItem'
import { shoppingItemRecord } from '../../model/documents/shoppingItem'
import { importColumns, ImportColumn, type ImportKind, type ImportLayout } from '../../model/exchange'
import { plain } from '../../model/plain'
import { text } from '../../model/record'
import { expenseRecord } from '../../model/transactions'
import type { Section } from '../../model/user'
import { sql } from '../core/database'
import { momentIn } from '../core/days'
import type { House } from '../core/house'
import type { MemberAsk } from '../core/route'
import type { Fields, ImportRun, KindName, Known, Place } from './importedRecords'
import type { Column } from './listFile'

const { Name, Price, Quantity, Date: Day, Amount, CreatedOn, SpecData, ElementName } = ImportColumn

/** The fields that columns fill. What an item has besides its own fields is kept with it. */
export const clientFields = {
  [Name]: 'name', [ImportColumn.AddressLine1]: 'addressLine1', [ImportColumn.AddressLine2]: 'addressLine2', [ImportColumn.City]: 'city',
  [ImportColumn.State]: 'state', [ImportColumn.Country]: 'country', [ImportColumn.ZipCode]: 'zipCode', [ImportColumn.Tel1]: 'tel1',
  [ImportColumn.Tel2]: 'tel2', [ImportColumn.Tel3]: 'tel3', [ImportColumn.Email]: 'email',
} as const
export const contactFields = { [ImportColumn.ContactName]: 'name', [ImportColumn.ContactPhone]: 'tel1', [ImportColumn.ContactEmail]: 'email' } as const
const itemFields = {
  [Name]: 'label', [Price]: 'customItemPrice', [ImportColumn.Desc]: 'description', [ImportColumn.Shelfcode]: 'shelfcode',
  [ImportColumn.Url]: 'url', [ImportColumn.StoreName]: 'storeName', [ImportColumn.ImageFileName]: 'imageFileName', [SpecData]: 'specData',
  [ImportColumn.Hierarchy]: 'hierarchy', [CreatedOn]: 'createdOn',
} as const

const amounts = [Price, Quantity, Amount]
const as = (type: ImportColumn) =>
  (amounts.includes(type) ? 'amount' : type === Day || type === CreatedOn ? 'date' : type === SpecData ? 'json' : 'text')

/** So many signs a field takes. */
function longest(field: v.GenericSchema) {
  let length = 0
  for (let step = 8192; step >= 1; step /= 2) if (v.is(field, 'x'.repeat(length + step))) length += step
  return length
}
const { entries: client } = clientRecord
const { customName } = shoppingItemRecord.entries
/** The fields whose checks count. Each other text may have as many signs as a description. */
const checks: Record<ImportKind, Partial<Record<ImportColumn, v.GenericSchema>>> = {
  clientlist: Object.fromEntries(Object.entries({ ...clientFields, ...contactFields }).map(([type, field]) => [type, client[field]])),
  productlist: { [Name]: customItemRecord.entries.label, [ImportColumn.Desc]: customItemRecord.entries.description },
  importtransactions: { [Name]: expenseRecord.entries.name },
  importinvoice: { [Name]: customName, [ElementName]: customName },
  importestimate: { [Name]: customName, [ElementName]: customName },
}
const anyText = text(8192)

/** The columns of a file that a layout names, as its reader needs them. */
export const columnsOf = ({ importType, cols }: ImportLayout) => importColumns[importType].flatMap(({ id: type, required }): Column[] => {
  const places = cols.filter((column) => column.type === type).map(({ pos }) => pos)
  const most = type === Amount ? 9_999_999.99 : amounts.includes(type) ? 99_999_999.99 : longest(checks[importType][type] ?? anyText)
  return places.length ? [{ type, places, as: as(type), most, required }] : []
})

/** What each kind of file changes, so that members need the right to it. */
export const rightsOf: Record<ImportKind, Section[]> = {
  productlist: ['items'], clientlist: ['clients'], importinvoice: ['invoices'], importestimate: ['estimates'],
  importtransactions: ['expenses', 'incomes', 'invoices'],
}

/** The cells of a line by what their columns are. One without a column is missing. */
export type Cells = Partial<Record<ImportColumn, string | number | null>>
const pick = (cells: Cells, fields: Partial<Record<ImportColumn, string>>): Fields =>
  Object.fromEntries(Object.entries(fields).filter(([type]) => type in cells).map(([type, field]) => [field, cells[type as never]]))

/** By which a file that went out names a client who came by no import. */
export const ownId = (client: number) => `bildora-${client}`
const clientOf = (uniqueId?: string | null) => /^bildora-(\d+)$/.exec(uniqueId ?? '')?.[1]

interface Wish { run: ImportRun, accessRight: ItemAccess, timeZone?: string }

/** Writes a line of a list: keepers(house, ask, wish).clientlist(cells, place) */
export function keepers({ db, clients, notes }: House, { caller: { workspace, user } }: MemberAsk, { run, accessRight, timeZone }: Wish) {
  const dateOf = (clock: unknown) => clock && momentIn(String(clock), timeZone).toISOString()

  function exported(uniqueId?: string | null): Known | undefined {
    const id = clientOf(uniqueId)
    const [last] = id ? clients.find(sql`workspace = ${workspace} and id = ${Number(id)}`) : []
    return last && { id: last.id, last }
  }
  const contactOf = (client: number, name: unknown) => clients.find(sql`
    parentClientId = ${client} and typeId = ${ClientType.Contact} and status is not ${ClientStatus.Deleted}`).find((one) => plain(one.name) === plain(name))
  const among = <Entry extends { id: number }>(entry?: Entry) => entry && { id: entry.id, last: {} }

  /** The items that lines of this file are already. */
  const taken = new Set<number>()
  /** The others by their names, the oldest last. Each name is looked for once: thousands of lines may have the same. */
  const free = new Map<string, { id: number }[]>()
  const itemsNamed = (found: string, hasId: boolean) => db.all<{ id: number }>(sql`
    select id from item where workspace = ${workspace} and (user = ${user} or accessRight <> ${ItemAccess.User})
    and found >= ${found} and found < ${`${found}\v`} and not (${hasId} and exists (
      select 1 from imported where kind = 'item' and record = item.id and uniqueId is not null)) order by id desc`)
  /** The catalogue has each name once, but a file may hold several boards that differ in their description alone. */
  function itemNamed(name: string, { uniqueId }: Place): Known | undefined {
    const found = plain(name)
    const key = `${found}\v${!!uniqueId}`
    const items = free.get(key) ?? itemsNamed(found, !!uniqueId)
    free.set(key, items)
    while (items.length && taken.has(items.at(-1)!.id)) items.pop()
    return among(items.at(-1))
  }

  return {
    clientlist(cells: Cells, place: Place) {
      const id = run.keep('client', place, pick(cells, clientFields), { fresh: { status: ClientStatus.None }, known: () => exported(place.uniqueId) })
      const contact = pick(cells, contactFields)
      if (Object.values(contact).some(Boolean)) {
        run.keep('client', { line: `contact of ${id}` }, contact, {
          fresh: { parentClientId: id, typeId: ClientType.Contact }, known: () => among(contactOf(id, contact.name)),
        })
      }
      const msg = cells[ImportColumn.Comment]
      if (msg) {
        run.keep('comment', { line: `comment on ${id}` }, { msg }, {
          fresh: { clientId: id, createdOn: new Date().toISOString() },
          known: () => among(notes.find(sql`clientId = ${id} and data ->> 'msg' = ${msg}`).at(0)),
        })
      }
    },

    productlist(cells: Cells, place: Place) {
      const fields = { ...pick(cells, itemFields), accessRight, ...CreatedOn in cells && { createdOn: dateOf(cells[CreatedOn]) } }
      taken.add(run.keep('item', place, fields, {
        fresh: { typeId: ProductType.Product, unitQuantity: 1 }, known: () => itemNamed(String(cells[Name]), place),
      }))
    },

    /** Below 0 is what was spent. Nothing of it counts before somebody has confirmed it, as what a bank has booked. */
    importtransactions({ [Name]: name, [Day]: day, [Amount]: amount }: Cells, place: Place) {
      const cents = toCents(Number(amount))
      const date = dateOf(day)
      const [kind, other]: KindName[] = cents < 0 ? ['expense', 'payment'] : ['payment', 'expense']
      // Another column may have been taken for the amount before.
      if (!run.replace(other, place)) return
      if (cents >= 0) run.keep(kind, place, { name, paidOn: date, charged: cents })
      else run.keep(kind, place, { name, date, value: toAmount(-cents) }, { fresh: { paymentType: 'debit', validated: false } })
    },
  }
}
