import { isVisible } from '../../model/accessRights'
import type { Project } from '../../model/documents/project'
import { isWork } from '../../model/documents/projectType'
import type { ShoppingItem } from '../../model/documents/shoppingItem'
import { pickAll } from '../../model/objects'
import type { RequestContext } from '../core/route'

const ofLines = ['price', 'customPrice', 'priceWithMarkup', 'markup', 'discount', 'itemTaxTotal', 'tax'] as const
const ofDocuments = [
  'tax', 'estimatedCost', 'estimatedCostWithTax', 'requestDeposit', 'depositMode', 'deposit', 'paidAmount', 'paidOnCreation', 'paymentSchedule',
] as const

/** Tells whether the caller may see a document, but not its prices: those of jobs need a right of their own. */
export const hidesPrices = ({ caller }: Pick<RequestContext, 'caller'>, { typeId }: Pick<Project, 'typeId'>) =>
  !!caller && isWork(typeId) && !isVisible(caller.rights.jobsPrices)

const blank = (fields: readonly string[]) => Object.fromEntries(fields.map((field) => [field, undefined]))

export const withoutLinePrices = <Line extends ShoppingItem>(line: Line): Line => ({ ...line, ...blank(ofLines) })
/** Removes the prices of a document and its share link, which opens the client's page with all prices. */
export const withoutPrices = <Document extends Project>(project: Document): Document =>
  ({ ...project, ...blank([...ofDocuments, 'shareId']), items: project.items?.map(withoutLinePrices) })

/** Returns the stored prices, to keep them when a page without prices saves the document. */
export const storedPrices = (old: Project) => pickAll(old, ofDocuments)
export const storedLinePrices = (old: ShoppingItem) => pickAll(old, ofLines)
export const withStoredPrices = (sent: ShoppingItem[] | null | undefined, stored: ShoppingItem[]) => sent?.map((line) => {
  const old = stored.find(({ id }) => String(id) === String(line.id))
  return old ? { ...line, ...storedLinePrices(old) } : line
})
