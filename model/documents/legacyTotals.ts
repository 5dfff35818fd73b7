import { roundCents, toAmount, toCents } from '../cents'
import type { Spreading } from './spreadMarkup'
import { spreadMarkup } from './spreadMarkup'
import { calcTotalTax, countedLines, hasUnknownPrice, taxGroups, type DocumentTotals, type Lines, type MaybeTax, type WriteLine } from './totalsCalculator'
import type { ShoppingItem } from './shoppingItem'

const amountOf = ({ customPrice, customQuantity }: ShoppingItem) => toCents((customPrice ?? 0) * (customQuantity ?? 0))
const spreading: Spreading = { amountOf, roundShare: (_line, _amount, share) => share }

/**
 * Adds up documents without an `appVersion` by older rules, so that their totals stay as they were sent: prices with markup may have
 * fractions of a cent, and the document's tax also applies to lines with their own tax.
 */
export function legacyTotals(lines: Lines, projectTax: MaybeTax, write: WriteLine = Object.assign): DocumentTotals {
  const counted = countedLines(lines)
  const markupOf = spreadMarkup(counted, projectTax, spreading)
  const groups = taxGroups(projectTax)
  let [total, markups] = [0, 0]

  for (const line of counted) {
    const amount = amountOf(line)
    const markup = markupOf(line, amount)
    const { customQuantity, tax } = line
    markups += markup
    total += tax ? calcTotalTax(tax, amount + markup, groups.add).total : amount + markup
    const price = customQuantity ? roundCents((amount + markup) / customQuantity) : 0
    write(line, { markup: toAmount(markup), priceWithMarkup: toAmount(price) })
  }

  const withTax = calcTotalTax(projectTax?.details && projectTax, total, groups.add)
  return {
    estimatedCostBeforeMarkup: toAmount(total - markups),
    estimatedCost: toAmount(total),
    markupAmount: toAmount(markups),
    discountAmount: toAmount(withTax.discount),
    projectTaxDetails: groups.list(),
    estimatedCostWithTax: toAmount(withTax.total),
    hasUnknownPrice: hasUnknownPrice(counted),
  }
}
