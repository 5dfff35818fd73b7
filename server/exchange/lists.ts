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
import { momentIn } from '../core/days'
import type { Server } from '../core/server'
import type { MemberContext } from '../core/route'
import { existingRecords } from './existingRecords'
import type { Fields, ImportedRecords, KindName, Place } from './importedRecords'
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
interface SaverOptions {
  records: ImportedRecords
  accessRight: ItemAccess
  /** Whether items that colleagues see already become private, if `accessRight` says so. */
  hidesItems: boolean
  timeZone?: string
}

/** Returns for each kind of list a function that saves one line: lineSavers(server, ctx, options).clientlist(cells, place) */
export function lineSavers(server: Server, { caller }: MemberContext, { records, accessRight, hidesItems, timeZone }: SaverOptions) {
  const dateOf = (clock: unknown) => clock && momentIn(String(clock), timeZone).toISOString()
  /** Returns the fields that a line has for its record, or for the contact person of a client. */
  const pick = (cells: Cells, kind: ImportKind, of: 'field' | 'contact' = 'field'): Fields => Object.fromEntries(
    importColumns[kind].filter(({ id, [of]: field }) => field && id in cells)
      .map(({ id, [of]: field, as }) => [field, as === 'date' ? dateOf(cells[id]) : cells[id]]))

  /** The number of lines of this file that each record has. */
  const lineCounts = new Map<number, number>()
  const existing = existingRecords(server, caller, lineCounts)
  function save(...args: Parameters<ImportedRecords['save']>) {
    const id = records.save(...args)
    lineCounts.set(id, (lineCounts.get(id) ?? 0) + 1)
    return id
  }

  /** What the lines so far say about the client of each id. */
  const clientsSoFar = new Map<unknown, Fields>()

  return {
    clientlist(cells: Cells, place: Place) {
      const all = pick(cells, 'clientlist')
      const first = clientsSoFar.get(place.uniqueId)
      // Further lines of a client may leave out what the first one says.
      const fields = first ? Object.fromEntries(Object.entries(all).filter(([, value]) => value !== null)) : all
      const isOther = (field: string) => plain(first?.[field]) !== plain(all[field])
      // A further line with another address is a property of the client.
      const isProperty = first?.addressLine1 && all.addressLine1 && isOther('addressLine1') && !isOther('name')
      // From such a line, the client only gets the phone numbers and the email address that the lines before leave out.
      const isOwn = ([field]: [string, unknown]) => field === 'name' || (/^(tel|email)/.test(field) && !first![field])
      const own = isProperty ? Object.fromEntries(Object.entries(fields).filter(isOwn)) : fields
      if (place.uniqueId) clientsSoFar.set(place.uniqueId, { ...first, ...own })
      const id = save('client', place, own, {
        fresh: { status: ClientStatus.None }, known: () => existing.client(fields, place),
      })
      if (isProperty) records.save('client', { line: `property ${plain(all.addressLine1)} of ${id}` }, fields, { fresh: { parentClientId: id } })
      // Some programs write one line for each contact of a client.
      const nth = lineCounts.get(id)! > 1 ? ` ${lineCounts.get(id)}` : ''
      const contact = pick(cells, 'clientlist', 'contact')
      if (Object.values(contact).some(Boolean)) {
        // Another name is another person: the email address that members have added belongs to the former one.
        records.save('client', { line: `contact ${plain(contact.name) || nth} of ${id}` }, contact, {
          fresh: { parentClientId: id, typeId: ClientType.Contact }, known: () => existing.contact(id, contact),
        })
      }
      const msg = cells[ImportColumn.Comment]
      if (msg) {
        records.save('comment', { line: `comment${nth} on ${id}` }, { msg }, {
          fresh: { clientId: id, createdOn: new Date().toISOString() }, known: () => existing.comment(id, msg),
        })
      }
    },

    productlist(cells: Cells, place: Place) {
      // Searches look in the shelf code. In lists without one, the unique id is usually the code of the item.
      const code = place.uniqueId && { shelfcode: place.uniqueId }
      const access = (accessRight !== ItemAccess.User || hidesItems) && { accessRight }
      save('item', place, { ...code, ...pick(cells, 'productlist'), ...access }, {
        fresh: { typeId: ProductType.Product, unitQuantity: 1, accessRight }, known: () => existing.item(cells[Name], place),
      })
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
