import * as v from 'valibot'
import { ItemAccess } from './documents/productItem'
import { flag, id, oneOf, requiredNumber, text } from './record'

/** What a column of a file holds, as layouts store it. */
export enum ImportColumn {
  Undefined = 0, Name = 1, Price = 2, Desc = 3, Shelfcode = 4, Url = 5, UniqueId = 6, StoreName = 7, ImageFileName = 8, SpecData = 9,
  Hierarchy = 10, CreatedOn = 11, BannerId = 12, SmallImageDataBase64 = 13, LargeImageDataBase64 = 14, PriceError = 15, ProductError = 16,
  AddressLine1 = 17, AddressLine2 = 18, City = 19, State = 20, Country = 21, ZipCode = 22, Tel1 = 23, Tel2 = 24, Tel3 = 25, Email = 26,
  Comment = 27, ContactName = 28, ContactPhone = 29, ContactEmail = 30, ElementName = 31, Quantity = 32, Date = 33, Amount = 34,
}

/** What a file may bring; IMP.PRODUCTLIST is the text of "productlist". */
export const importKinds = ['productlist', 'clientlist', 'importinvoice', 'importestimate', 'importtransactions'] as const
export type ImportKind = typeof importKinds[number]

/** Which column of a file becomes what. The server finds out the separator by itself. */
export const importLayout = v.object({
  importType: v.picklist(importKinds), bannerId: id, storeId: id,
  accessRight: v.pipe(requiredNumber, v.picklist([ItemAccess.User, ItemAccess.Team])),
  sep: text(1), header: flag,
  cols: v.array(v.object({ pos: v.pipe(requiredNumber, v.integer(), v.minValue(0)), type: oneOf(ImportColumn) })),
})
export type ImportLayout = v.InferOutput<typeof importLayout>

/** The first lines of an uploaded file, and how it was imported, if it was. */
export interface ImportPreview {
  id: number
  type: string
  import?: ImportLayout
  lines: string[][]
}

/** An uploaded file. */
export interface ImportList { id: number, name: string, createdOn: string }

export interface ColumnChoice {
  id: ImportColumn
  /** The key of its name, or the name itself. */
  name: { key: string } | { text: string }
  required?: true
}

const { Name, ElementName, Quantity, Price, UniqueId } = ImportColumn
const key = (key: string) => ({ key })
const name = (text: string) => ({ text })
const uniqueId: ColumnChoice = { id: UniqueId, name: name('UniqueId') }
const itsName: ColumnChoice = { id: Name, name: key('QV.NAME'), required: true }
const price: ColumnChoice = { id: Price, name: key('ITEMS.PRICE') }
const lines = [itsName, { id: ElementName, name: key('FORM.SECTION') }, { id: Quantity, name: key('ITEMS.QUANTITY') }, price]

/** What the columns of each kind of file can be, in the order in which they are offered. */
export const importColumns: Record<ImportKind, ColumnChoice[]> = {
  productlist: [
    uniqueId, itsName, price, { id: ImportColumn.Desc, name: key('ITEM.DESCS') }, { id: ImportColumn.Shelfcode, name: name('Shelfcode') },
    { id: ImportColumn.Url, name: name('Url') }, { id: ImportColumn.StoreName, name: name('Store\'s Name') },
    { id: ImportColumn.ImageFileName, name: name('Image\'s File Name') }, { id: ImportColumn.SpecData, name: name('Spec Data (JSON only)') },
    { id: ImportColumn.Hierarchy, name: name('Hierarchy') }, { id: ImportColumn.CreatedOn, name: name('Created On') },
  ],
  clientlist: [
    uniqueId, itsName, { id: ImportColumn.AddressLine1, name: key('CLIENT.ADDRESSLINE1') },
    { id: ImportColumn.AddressLine2, name: key('CLIENT.ADDRESSLINE2') }, { id: ImportColumn.City, name: key('CLIENT.CITY') },
    { id: ImportColumn.State, name: key('CLIENT.STATE') }, { id: ImportColumn.Country, name: name('Country') },
    { id: ImportColumn.ZipCode, name: key('CLIENT.ZIPCODE') }, { id: ImportColumn.Tel1, name: key('CLIENT.TEL1') },
    { id: ImportColumn.Tel2, name: key('CLIENT.TEL2') }, { id: ImportColumn.Tel3, name: key('CLIENT.TEL3') },
    { id: ImportColumn.Email, name: key('CLIENT.EMAIL') }, { id: ImportColumn.Comment, name: key('TS.COMMENT') },
    { id: ImportColumn.ContactName, name: name('ContactName') }, { id: ImportColumn.ContactPhone, name: name('ContactPhone') },
    { id: ImportColumn.ContactEmail, name: name('ContactEmail') },
  ],
  importinvoice: lines,
  importestimate: lines,
  importtransactions: [
    { id: ImportColumn.Date, name: key('QV.DATE'), required: true }, itsName, { id: ImportColumn.Amount, name: key('QV.AMOUNT'), required: true },
  ],
}

/** Whether a layout has a column for all that its kind can't do without. */
export const isComplete = ({ importType, cols }: Pick<ImportLayout, 'importType' | 'cols'>) =>
  importColumns[importType].every(({ id, required }) => !required || cols.some(({ type }) => type === id))
