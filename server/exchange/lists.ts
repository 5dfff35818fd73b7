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
import { sql } from '../core/database'
import { momentIn } from '../core/days'
import type { Server } from '../core/server'
import { seenIn } from '../core/rights'
import type { MemberContext } from '../core/route'
import type { Fields, ImportedRecords, KindName, Known, Place } from './importedRecords'
import type { Column } from './listFile'

const { Name, Date: Day, Amount } = ImportColumn

/** Returns the maximum length of a text field, found by checking texts of different lengths. */
function longest(field: v.GenericSchema) {
  let length = 0
  for (let step = 8192; step >= 1; step /= 2) if (v.is(field, 'x'.repeat(length + step))) length += step
  return length
}
/** The fields whose checks apply to the columns of each kind of file. Columns without a field have the limit of `anyText`. */
const fieldsOf: Record<ImportKind, v.ObjectEntries> = {
  clientlist: clientRecord.entries, productlist: customItemRecord.entries, importtransactions: expenseRecord.entries,
  importinvoice: shoppingItemRecord.entries, importestimate: shoppingItemRecord.entries,
}
const anyText = text(8192)

/** Returns the columns that a layout names, in the form that `readList` of listFile.ts needs. */
export const columnsOf = ({ importType, cols }: ImportLayout) => importColumns[importType].flatMap((column): Column[] => {
  const { id: type, field, contact, as = 'text', required, instead = [], isSigned } = column
  const placesOf = (type: number) => cols.filter((one) => one.type === type).map(({ pos }) => pos)
  const places = placesOf(type)
  const check = fieldsOf[importType][field ?? contact ?? ''] as v.GenericSchema | undefined
  const { most = as === 'amount' ? 99_999_999.99 : longest(check ?? anyText) } = column
  return places.length ? [{ type, places, instead: instead.flatMap(placesOf), as, most, required, isSigned }] : []
})

/** The cells of a line by the type of their column. Columns that the file doesn't have are missing. */
export type Cells = Partial<Record<number, string | number | null>>
/** Returns the id that exported files give a client who was not imported: bildora-42 */
export const ownId = (client: number) => `bildora-${client}`
const clientOf = (uniqueId?: string | null) => /^bildora-(\d+)$/.exec(uniqueId ?? '')?.[1]

interface SaverOptions { records: ImportedRecords, accessRight: ItemAccess, timeZone?: string }

/** An existing client, and the fields of the last import if there was one. */
interface Former { client: Fields & { id: number }, last?: Fields }

/** Returns for each kind of list a function that saves one line: lineSavers(server, ctx, options).clientlist(cells, place) */
export function lineSavers({ db, clients, notes }: Server, { caller }: MemberContext, { records, accessRight, timeZone }: SaverOptions) {
  const { workspace, user } = caller
  const dateOf = (clock: unknown) => clock && momentIn(String(clock), timeZone).toISOString()
  /** Returns the fields that a line has for its record, or for the contact person of a client. */
  const pick = (cells: Cells, kind: ImportKind, of: 'field' | 'contact' = 'field'): Fields => Object.fromEntries(
    importColumns[kind].filter(({ id, [of]: field }) => field && id in cells)
      .map(({ id, [of]: field, as }) => [field, as === 'date' ? dateOf(cells[id]) : cells[id]]))

  function exported(uniqueId?: string | null): Known | undefined {
    const id = clientOf(uniqueId)
    const [last] = id ? clients.find(sql`workspace = ${workspace} and id = ${Number(id)}`) : []
    return last && { id: last.id, last: { ...last } }
  }
  /** The clients that already belong to lines of this file, each with the number of these lines. */
  const usedClients = new Map<number, number>()
  /** Clients by name, the oldest first. A cache, because thousands of lines may have the same name. */
  const knownClients = new Map<string, Former[]>()
  /** The fields that tell people with the same name apart. */
  const marks = ['email', 'tel1', 'addressLine1']
  const markOf = (value: unknown) => plain(value).replace(/[\s().+-]/g, '').replace(/^1(?=\d{10}$)/, '')
  /** Returns whether two clients with the same name agree in all of these fields that both have. If neither has any, the name is enough. */
  function areSame(one: Fields, other: Fields) {
    const both = marks.filter((field) => one[field] && other[field])
    if (!both.length) return !marks.some((field) => one[field] || other[field])
    return both.every((field) => markOf(one[field]) === markOf(other[field]))
  }
  /** Finds the client of a line that was never imported. A line with an id is never for a client that has another one. */
  function clientNamed(fields: Fields, { uniqueId }: Place): Known | undefined {
    const found = plain(fields.name)
    const key = `${found}\v${!!uniqueId}`
    const all: Former[] = knownClients.get(key) ?? clients.find(sql`
      ${seenIn(caller, 'clients')} and found >= ${found} and found < ${`${found}\v`} and parentClientId is null
      and isFrozen is not 1 and draftOn is null and status is not ${ClientStatus.Deleted} and not (${!!uniqueId} and exists (
        select 1 from imported where kind = 'client' and record = client.id and uniqueId is not null)) order by id`)
      .map((client) => {
        const row = db.get<{ fields: string }>(sql`select fields from imported where kind = 'client' and record = ${client.id}`)
        return { client: { ...client }, last: row && JSON.parse(row.fields) }
      })
    knownClients.set(key, all)
    const same = all.find(({ client, last = client }) => !usedClients.has(client.id) && (areSame(fields, client) || areSame(fields, last)))
    if (!same) return undefined
    const { client, last } = same
    // Only empty fields of clients who were never imported are filled: what members have typed stays.
    return { id: client.id, last: last ?? Object.fromEntries(Object.entries(fields).filter(([field]) => client[field])) }
  }
  const contactOf = (client: number, name: unknown) => clients.find(sql`
    parentClientId = ${client} and typeId = ${ClientType.Contact} and status is not ${ClientStatus.Deleted}`).find((one) => plain(one.name) === plain(name))
  const asKnown = <Entry extends { id: number }>(entry?: Entry) => entry && { id: entry.id, last: {} }

  /** The ids of items that already belong to a line of this file. */
  const usedItems = new Set<number>()
  /** The other items by name, the oldest last. A cache, because thousands of lines may have the same name. */
  const unusedItems = new Map<string, { id: number }[]>()
  /** Finds items by name with an index: `found` is the name, and after a "\n" the description. "\v" is the character after "\n". */
  const itemsNamed = (found: string, hasId: boolean) => db.all<{ id: number }>(sql`
    select id from item where workspace = ${workspace} and (user = ${user} or accessRight <> ${ItemAccess.User})
    and found >= ${found} and found < ${`${found}\v`} and not (${hasId} and exists (
      select 1 from imported where kind = 'item' and record = item.id and uniqueId is not null)) order by id desc`)
  /** Returns the oldest item with this name that has no line yet. A file can list several boards with the same name. */
  function itemNamed(name: string, { uniqueId }: Place): Known | undefined {
    const found = plain(name)
    const key = `${found}\v${!!uniqueId}`
    const items = unusedItems.get(key) ?? itemsNamed(found, !!uniqueId)
    unusedItems.set(key, items)
    while (items.length && usedItems.has(items.at(-1)!.id)) items.pop()
    return asKnown(items.at(-1))
  }

  return {
    clientlist(cells: Cells, place: Place) {
      const fields = pick(cells, 'clientlist')
      const id = records.save('client', place, fields, {
        fresh: { status: ClientStatus.None }, known: () => exported(place.uniqueId) ?? clientNamed(fields, place),
      })
      const lines = (usedClients.get(id) ?? 0) + 1
      usedClients.set(id, lines)
      // Some programs write one line for each contact of a client.
      const nth = lines > 1 ? ` ${lines}` : ''
      const contact = pick(cells, 'clientlist', 'contact')
      if (Object.values(contact).some(Boolean)) {
        records.save('client', { line: `contact${nth} of ${id}` }, contact, {
          fresh: { parentClientId: id, typeId: ClientType.Contact }, known: () => asKnown(contactOf(id, contact.name)),
        })
      }
      const msg = cells[ImportColumn.Comment]
      if (msg) {
        records.save('comment', { line: `comment${nth} on ${id}` }, { msg }, {
          fresh: { clientId: id, createdOn: new Date().toISOString() },
          known: () => asKnown(notes.find(sql`clientId = ${id} and data ->> 'msg' = ${msg}`).at(0)),
        })
      }
    },

    productlist(cells: Cells, place: Place) {
      const fields = { ...pick(cells, 'productlist'), accessRight }
      usedItems.add(records.save('item', place, fields, {
        fresh: { typeId: ProductType.Product, unitQuantity: 1 }, known: () => itemNamed(String(cells[Name]), place),
      }))
    },

    /** Saves an amount below 0 as an expense, and others as an income. Like bank transactions, both count only after validation. */
    importtransactions({ [Name]: name, [Day]: day, [Amount]: amount }: Cells, place: Place) {
      const cents = toCents(Number(amount))
      const date = dateOf(day)
      const [kind, other]: KindName[] = cents < 0 ? ['expense', 'payment'] : ['payment', 'expense']
      // An earlier import with another column as the amount may have made an income of this expense, or the other way round.
      if (!records.remove(other, place)) return
      if (cents >= 0) records.save(kind, place, { name, paidOn: date, charged: cents })
      else records.save(kind, place, { name, date, value: toAmount(-cents) }, { fresh: { paymentType: 'debit', validated: false } })
    },
  }
}
