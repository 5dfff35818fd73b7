import { isVisible } from '../../model/accessRights'
import type { Project } from '../../model/documents/project'
import { isWork } from '../../model/documents/projectType'
import type { ShoppingItem } from '../../model/documents/shoppingItem'
import type { Ask } from '../core/route'

const ofLines = ['price', 'customPrice', 'priceWithMarkup', 'markup', 'discount', 'itemTaxTotal', 'tax'] as const
const ofDocuments = [
  'tax', 'estimatedCost', 'estimatedCostWithTax', 'requestDeposit', 'depositMode', 'deposit', 'paidAmount', 'paidOnCreation', 'paymentSchedule',
] as const

/** Whoever may not know what the business earns does its jobs without reading their prices. */
export const hidesPrices = ({ caller }: Pick<Ask, 'caller'>, { typeId }: Pick<Project, 'typeId'>) =>
  !!caller && isWork(typeId) && !isVisible(caller.rights.jobsPrices)

const blank = (fields: readonly string[]) => Object.fromEntries(fields.map((field) => [field, undefined]))

export const withoutLinePrices = <Line extends ShoppingItem>(line: Line): Line => ({ ...line, ...blank(ofLines) })
/** Nor does the link come along: it opens the page of the client, with all prices. */
export const withoutPrices = <Document extends Project>(project: Document): Document =>
  ({ ...project, ...blank([...ofDocuments, 'shareId']), items: project.items?.map(withoutLinePrices) })

const pick = <Entry extends object>(entry: Entry, fields: readonly (keyof Entry)[]) =>
  Object.fromEntries(fields.map((field) => [field, entry[field]])) as Partial<Entry>

/** What comes back from such a page lacks them: the stored ones stay. */
export const storedPrices = (old: Project) => pick(old, ofDocuments)
export const storedLinePrices = (old: ShoppingItem) => pick(old, ofLines)
export const withStoredPrices = (sent: ShoppingItem[] | null | undefined, stored: ShoppingItem[]) => sent?.map((line) => {
  const old = stored.find(({ id }) => String(id) === String(line.id))
  return old ? { ...line, ...storedLinePrices(old) } : line
})
