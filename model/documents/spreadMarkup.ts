import { toAmount, toCents, whole } from '../cents'
import type { ShoppingItem } from './shoppingItem'
import { MarkupMode, type Tax } from './tax'

/** All amounts are cents. */
export interface Spreading {
  /** What a line adds to the amount that the markup is spread over. */
  amountOf: (line: ShoppingItem) => number
  roundShare: (line: ShoppingItem, amount: number, share: number) => number
}

/**
 * Folds the document's markup into its lines. Answers the function that tells the markup of a line, to be asked once for each,
 * in their order: the last line takes what rounding left over. A line whose own tax has another markup has that one alone.
 */
export function spreadMarkup(lines: ShoppingItem[], projectTax: Tax | null | undefined, { amountOf, roundShare }: Spreading) {
  const markup = projectTax?.markup ?? 0
  const isAmount = projectTax?.markupMode === MarkupMode.Amount
  const hasShare = ({ tax }: ShoppingItem) => !tax || (tax.markup ?? 0) === markup

  let base = 0
  let last: ShoppingItem | undefined
  for (const line of lines) {
    const amount = hasShare(line) ? amountOf(line) : 0
    if (amount) last = line
    base += amount
  }
  let rest = isAmount ? toCents(markup) : whole(base * markup / 100)

  return (line: ShoppingItem, amount: number) => {
    if (!hasShare(line)) return ownMarkup(line.tax!, amount)
    if (!amount || !markup || (isAmount && base <= 0)) return 0
    const share = isAmount ? amount * markup / toAmount(base) : amount * markup / 100
    const rounded = roundShare(line, amount, line === last ? rest : whole(share))
    rest -= rounded
    return rounded
  }
}

const ownMarkup = ({ markup, markupMode }: Tax, amount: number) =>
  (markupMode === MarkupMode.Amount ? toCents(markup) : whole(amount * (markup ?? 0) / 100))
