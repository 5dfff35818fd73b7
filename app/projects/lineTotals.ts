import { toAmount, toCents, whole } from '../../model/cents'
import { itemTotalWithMarkup, itemTotalWithTaxAndMarkup } from '../../model/documents/itemAmounts'
import { isItemGroup } from '../../model/documents/itemHelper'
import type { Project } from '../../model/documents/project'
import { recomputeTotals } from '../../model/documents/recomputeTotals'
import type { ShoppingItem } from '../../model/documents/shoppingItem'

const sumOf = (lines: ShoppingItem[], amountOf: (line: ShoppingItem) => number | null) =>
  lines.reduce((sum, line) => sum + toCents(amountOf(line)), 0)

/** The lines of a document with what each comes to, markup, discount and taxes included: the total of the job that is made of it. */
export function lineTotals(project: Project) {
  const items = project.items ?? []
  const total = toCents(recomputeTotals({ items, tax: project.tax, project }).estimatedCostWithTax)
  const lines = items.filter((line) => !isItemGroup(line))
  const shared = total - sumOf(lines.filter(({ tax }) => tax), itemTotalWithTaxAndMarkup)
  const base = sumOf(lines.filter(({ tax }) => !tax), itemTotalWithMarkup)
  return lines.map((line) => {
    const marked = toCents(itemTotalWithMarkup(line))
    return { line, total: line.tax ? itemTotalWithTaxAndMarkup(line) : marked && toAmount(whole(shared * marked / base)) }
  })
}
