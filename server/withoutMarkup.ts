/*
 * Hides the markup from clients by working each line's share into its price.
 */
import type { Project } from '../model/documents/project'
import { recomputeTotals } from '../model/documents/recomputeTotals'
import { ShoppingItemOp, type ShoppingItem } from '../model/documents/shoppingItem'
import type { Tax } from '../model/documents/tax'

const unmarked = (tax: Tax | null | undefined) => tax && { ...tax, markup: null, markupMode: null }

/** What a client gets: the markup stands in the prices, and each line and the total come to the same. */
export function withoutMarkup<Document extends Project>(project: Document): Document {
  // The key is the line object itself, so the lines mapped below must be the same objects that
  // `recomputeTotals` got.
  const markups = new Map<ShoppingItem, number>()
  const items = project.items?.filter(({ custom }) => custom !== ShoppingItemOp.Delete)
  recomputeTotals({ items, tax: project.tax, project, write: (line, { markup }) => markups.set(line, markup ?? 0) })
  return {
    ...project, tax: unmarked(project.tax),
    items: items?.map((line) => {
      // With price 10, quantity 4 and a markup of 8, the new price is (40 + 8) / 4 = 12. Without
      // price or quantity the price stays, which also avoids dividing by zero.
      const { customPrice, customQuantity, tax } = line
      const marked = customPrice && customQuantity ? (customPrice * customQuantity + markups.get(line)!) / customQuantity : customPrice
      return { ...line, customPrice: marked, price: marked, tax: unmarked(tax), priceSourceDescription: null, priceSourceProductUrl: null }
    }),
  }
}
