import * as v from 'valibot'
import { isEditable } from './accessRights'
import type { Client } from './client'
import { ItemAccess } from './documents/productItem'
import { flag, id, requiredNumber, text } from './record'
import type { Section, UserProfile } from './user'

/** Content of a file column. Stored layouts contain these numbers. */
export enum ImportColumn {
  Undefined = 0, Name = 1, Price = 2, Desc = 3, Shelfcode = 4, Url = 5, UniqueId = 6, StoreName = 7, ImageFileName = 8, SpecData = 9,
  Hierarchy = 10, CreatedOn = 11, BannerId = 12, SmallImageDataBase64 = 13, LargeImageDataBase64 = 14, PriceError = 15, ProductError = 16,
  AddressLine1 = 17, AddressLine2 = 18, City = 19, State = 20, Country = 21, ZipCode = 22, Tel1 = 23, Tel2 = 24, Tel3 = 25, Email = 26,
  Comment = 27, ContactName = 28, ContactPhone = 29, ContactEmail = 30, ElementName = 31, Quantity = 32, Date = 33, Amount = 34,
}

/** The kinds of lists that can be imported. The label of "productlist" is the text IMP.PRODUCTLIST. */
export const importKinds = ['productlist', 'clientlist', 'importinvoice', 'importestimate', 'importtransactions'] as const
export type ImportKind = typeof importKinds[number]

const rightsFor: Record<ImportKind, Section[]> = {
  productlist: ['items'], clientlist: ['clients'], importinvoice: ['invoices'], importestimate: ['estimates'],
  importtransactions: ['expenses', 'incomes', 'invoices'],
}
/** Returns whether a member may import one of these kinds of lists. */
export const mayImport = (rights: UserProfile, ...kinds: readonly ImportKind[]) =>
  kinds.some((kind) => rightsFor[kind].every((section) => isEditable(rights[section])))

/** How a file is imported: which column fills which field. The server detects the separator itself. */
export const importLayout = v.object({
  importType: v.picklist(importKinds), bannerId: id, storeId: id,
  accessRight: v.pipe(requiredNumber, v.picklist([ItemAccess.User, ItemAccess.Team])),
  sep: text(1), header: flag,
  cols: v.array(v.object({ pos: v.pipe(requiredNumber, v.integer(), v.minValue(0)), type: v.pipe(requiredNumber, v.integer()) })),
})
export type ImportLayout = v.InferOutput<typeof importLayout>

/** The first lines of an uploaded file, and how it was imported, if it was. */
export interface ImportPreview {
  id: number
  type: string
  import?: ImportLayout
  lines: string[][]
}

/** An uploaded file. `isPartial` is 1 while some of its lines are missing, because an import is running or was interrupted. */
export interface ImportList { id: number, name: string, createdOn: string, isPartial: 0 | 1 }

export interface ColumnChoice {
  /** Stored in layouts: never change a number, and give a new column the next one. `ImportColumn` names the columns used in code. */
  id: number
  /** Name of the column: the key of a text, or the text itself. */
  name: { key: string } | { text: string }
  /** The field that the column fills: of the imported record (`field`) or of the client's contact (`contact`). */
  field?: string
  contact?: keyof Client
  /** How the cell is read; as text when missing. */
  as?: 'amount' | 'date' | 'json'
  /** Longest text or largest amount, for columns whose field has no limit of its own. */
  most?: number
  required?: true
  /** Columns whose text replaces an empty cell, the best first. */
  instead?: number[]
  /** Money spent is negative. Banks can have a column of its own for it, with positive amounts. */
  isSigned?: true
}

const { Name, ElementName, Quantity, Price, UniqueId } = ImportColumn
const key = (key: string) => ({ key })
const name = (text: string) => ({ text })
const uniqueId: ColumnChoice = { id: UniqueId, name: name('UniqueId') }
const its = (field: string): ColumnChoice => ({ id: Name, name: key('QV.NAME'), field, required: true })
const price = (field: string): ColumnChoice => ({ id: Price, name: key('ITEMS.PRICE'), field, as: 'amount' })
const lines: ColumnChoice[] = [
  its('customName'), { id: ElementName, name: key('FORM.SECTION'), most: 512 },
  { id: Quantity, name: key('ITEMS.QUANTITY'), as: 'amount' }, price('customPrice'),
]

/** The columns that each kind of list can have, in the order of the menu. Exported client lists have the same columns. */
export const importColumns: Record<ImportKind, ColumnChoice[]> = {
  productlist: [
    uniqueId, its('label'), price('customItemPrice'), { id: ImportColumn.Desc, name: key('ITEM.DESCS'), field: 'description' },
    { id: ImportColumn.Shelfcode, name: name('Shelfcode'), field: 'shelfcode' }, { id: ImportColumn.Url, name: name('Url'), field: 'url' },
    { id: ImportColumn.StoreName, name: name('Store\'s Name'), field: 'storeName' },
    { id: ImportColumn.ImageFileName, name: name('Image\'s File Name'), field: 'imageFileName' },
    { id: ImportColumn.SpecData, name: name('Spec Data (JSON only)'), field: 'specData', as: 'json' },
    { id: ImportColumn.Hierarchy, name: name('Hierarchy'), field: 'hierarchy' },
    { id: ImportColumn.CreatedOn, name: name('Created On'), field: 'createdOn', as: 'date' },
  ],
  clientlist: [
    // Address books contain people without a name.
    uniqueId, { ...its('name'), instead: [ImportColumn.ContactName, ImportColumn.Email, ImportColumn.Tel1, ImportColumn.AddressLine1] },
    { id: ImportColumn.AddressLine1, name: key('CLIENT.ADDRESSLINE1'), field: 'addressLine1' },
    { id: ImportColumn.AddressLine2, name: key('CLIENT.ADDRESSLINE2'), field: 'addressLine2' },
    { id: ImportColumn.City, name: key('CLIENT.CITY'), field: 'city' },
    { id: ImportColumn.State, name: key('CLIENT.STATE'), field: 'state' },
    { id: ImportColumn.Country, name: name('Country'), field: 'country' },
    { id: ImportColumn.ZipCode, name: key('CLIENT.ZIPCODE'), field: 'zipCode' },
    { id: ImportColumn.Tel1, name: key('CLIENT.TEL1'), field: 'tel1' },
    { id: ImportColumn.Tel2, name: key('CLIENT.TEL2'), field: 'tel2' },
    { id: ImportColumn.Tel3, name: key('CLIENT.TEL3'), field: 'tel3' },
    { id: ImportColumn.Email, name: key('CLIENT.EMAIL'), field: 'email' },
    { id: ImportColumn.Comment, name: key('TS.COMMENT') },
    { id: ImportColumn.ContactName, name: name('ContactName'), contact: 'name' },
    { id: ImportColumn.ContactPhone, name: name('ContactPhone'), contact: 'tel1' },
    { id: ImportColumn.ContactEmail, name: name('ContactEmail'), contact: 'email' },
  ],
  importinvoice: lines,
  importestimate: lines,
  importtransactions: [
    { id: ImportColumn.Date, name: key('QV.DATE'), as: 'date', required: true }, its('name'),
    { id: ImportColumn.Amount, name: key('QV.AMOUNT'), as: 'amount', most: 9_999_999.99, required: true, isSigned: true },
  ],
}

/** Returns whether a layout has all required columns of its kind. */
export const isComplete = ({ importType, cols }: Pick<ImportLayout, 'importType' | 'cols'>) =>
  importColumns[importType].every(({ id, required }) => !required || cols.some(({ type }) => type === id))
