import { toAmount, toCents } from '../cents'
import type { ShoppingItem } from './shoppingItem'
import { calcTotalTax, isInputNull, type MaybeTax, type TaxGroup } from './totalsCalculator'

const added = (item: ShoppingItem, ...more: (number | null | undefined)[]) => (isInputNull(item.customPrice)
  ? null
  : toAmount(more.reduce<number>((sum, amount) => sum + toCents(amount), toCents((item.customPrice ?? 0) * (item.customQuantity ?? 0)))))

// Totals of a line; null without a price
export const itemTotal = (item: ShoppingItem) => added(item)
export const itemTotalWithMarkup = (item: ShoppingItem) => added(item, item.markup)
export const itemTotalWithTaxAndMarkup = (item: ShoppingItem) => added(item, item.markup, -(item.discount ?? 0), item.itemTaxTotal)

/** Returns the amount of each tax that the line has of its own. */
export function itemTaxes(item: ShoppingItem) {
  const taxes: TaxGroup[] = []
  calcTotalTax(item.tax, toCents(itemTotalWithMarkup(item)), (detail, value) => taxes.push({ ...detail, value: toAmount(value) }))
  return taxes
}

const isTaxed = (tax: MaybeTax) => !!tax?.details?.some(({ enable }) => enable)

/** Returns whether taxes are turned off for the line, though the document has some. */
export const hasCustomTaxDisabled = ({ tax }: ShoppingItem, projectTax: MaybeTax) => !!tax && !isTaxed(tax) && isTaxed(projectTax)

/** Returns whether the markup is turned off for the line, though the document has one. */
export const hasCustomMarkupDisabled = ({ tax }: ShoppingItem, projectTax: MaybeTax) => !!tax && !tax.markup && !!projectTax?.markup
