import { toAmount, toCents } from '../cents'
import type { ShoppingItem } from './shoppingItem'
import { calcTotalTax, isInputNull, type MaybeTax, type TaxGroup } from './totalsCalculator'

const added = (item: ShoppingItem, ...more: (number | null | undefined)[]) => (isInputNull(item.customPrice)
  ? null
  : toAmount(more.reduce<number>((sum, amount) => sum + toCents(amount), toCents((item.customPrice ?? 0) * (item.customQuantity ?? 0)))))

// What a line comes to; null without a price
export const itemTotal = (item: ShoppingItem) => added(item)
export const itemTotalWithMarkup = (item: ShoppingItem) => added(item, item.markup)
export const itemTotalWithTaxAndMarkup = (item: ShoppingItem) => added(item, item.markup, -(item.discount ?? 0), item.itemTaxTotal)

/** What each tax of the line's own comes to. */
export function itemTaxes(item: ShoppingItem) {
  const taxes: TaxGroup[] = []
  calcTotalTax(item.tax, toCents(itemTotalWithMarkup(item)), (detail, value) => taxes.push({ ...detail, value: toAmount(value) }))
  return taxes
}

const isTaxed = (tax: MaybeTax) => !!tax?.details?.some(({ enable }) => enable)

/** The line has no taxes though the document has. */
export const hasCustomTaxDisabled = ({ tax }: ShoppingItem, projectTax: MaybeTax) => !!tax && !isTaxed(tax) && isTaxed(projectTax)

/** The line has no markup though the document has. */
export const hasCustomMarkupDisabled = ({ tax }: ShoppingItem, projectTax: MaybeTax) => !!tax && !tax.markup && !!projectTax?.markup
