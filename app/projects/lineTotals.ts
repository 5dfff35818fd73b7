import { roundCents, toAmount, toCents } from '../../model/cents'
import { itemTotalWithMarkup, itemTotalWithTaxAndMarkup } from '../../model/documents/itemAmounts'
import { isItemGroup } from '../../model/documents/itemHelper'
import type { Project } from '../../model/documents/project'
import { recomputeTotals } from '../../model/documents/recomputeTotals'
import type { ShoppingItem } from '../../model/documents/shoppingItem'

const sumOf = (lines: ShoppingItem[], amountOf: (line: ShoppingItem) => number | null) =>
  lines.reduce((sum, line) => sum + toCents(amountOf(line)), 0)

/** Returns each line of a document with its total, including markup, discount and taxes. A job made from the line has the same total. */
export function lineTotals(project: Project) {
  const items = project.items ?? []
  const total = toCents(recomputeTotals({ items, tax: project.tax, project }).estimatedCostWithTax)
  const lines = items.filter((line) => !isItemGroup(line))
  // Lines without taxes of their own share the rest of the total in proportion to their amounts.
  const shared = total - sumOf(lines.filter(({ tax }) => tax), itemTotalWithTaxAndMarkup)
  const base = sumOf(lines.filter(({ tax }) => !tax), itemTotalWithMarkup)
  return lines.map((line) => {
    const marked = toCents(itemTotalWithMarkup(line))
    return { line, total: line.tax ? itemTotalWithTaxAndMarkup(line) : marked && toAmount(roundCents(shared * marked / base)) }
  })
}
