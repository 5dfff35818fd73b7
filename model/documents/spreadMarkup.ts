import { roundCents, toAmount, toCents } from '../cents'
import type { ShoppingItem } from './shoppingItem'
import { MarkupMode, type Tax } from './tax'

/** How to spread a markup over lines. All amounts are in cents. */
export interface Spreading {
  /** Returns the amount of a line on which the markup is calculated. */
  amountOf: (line: ShoppingItem) => number
  roundShare: (line: ShoppingItem, amount: number, share: number) => number
}

/**
 * Spreads the document's markup over its lines. Returns a function that calculates the markup of a line. Call it once for each line, in
 * their order: the last line gets the rounding difference. A line whose own tax has another markup gets only its own.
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
  let rest = isAmount ? toCents(markup) : roundCents(base * markup / 100)

  return (line: ShoppingItem, amount: number) => {
    if (!hasShare(line)) return ownMarkup(line.tax!, amount)
    if (!amount || !markup || (isAmount && base <= 0)) return 0
    const share = isAmount ? amount * markup / toAmount(base) : amount * markup / 100
    const rounded = roundShare(line, amount, line === last ? rest : roundCents(share))
    rest -= rounded
    return rounded
  }
}

const ownMarkup = ({ markup, markupMode }: Tax, amount: number) =>
  (markupMode === MarkupMode.Amount ? toCents(markup) : roundCents(amount * (markup ?? 0) / 100))
