import { toAmount, toCents, whole } from '../../model/cents'
import { isItemGroup } from '../../model/documents/itemHelper'
import { recomputeTotals } from '../../model/documents/recomputeTotals'
import { ItemType, ShoppingItemOp, type ShoppingItem } from '../../model/documents/shoppingItem'
import { MarkupMode, type Tax } from '../../model/documents/tax'
import { roundDownItemPrice } from '../../model/documents/totalsCalculator'
import { differs, type StoredDocument } from '../documents/documentStore'
import { neutralTax } from '../documents/newDocument'

type MaybeTax = Tax | null | undefined

const rates = (tax: MaybeTax) => (tax?.details ?? []).filter(({ enable }) => enable)
/** What a record makes of prices. Without a list of rates its discount doesn't count, either. */
const pricing = (tax: MaybeTax) => {
  const { markup, markupMode, discount, discountMode, details } = tax ?? {}
  const of = (amount: unknown, mode: unknown) => (amount ? [amount, mode ?? 0] : [])
  return [of(markup, markupMode), of(details && discount, discountMode), rates(tax).map(({ name, rate }) => [name, rate])]
}
const isInPercent = ({ markup, markupMode, discount, discountMode }: Tax) =>
  !(markup && markupMode === MarkupMode.Amount) && !(discount && discountMode === MarkupMode.Amount)
const countAlike = (a: MaybeTax, b: MaybeTax) => isInPercent(a ?? {}) && !differs(pricing(a), pricing(b))

/** For lines that bring along what was agreed, or were never to have a markup: nothing comes on top but taxes. */
export const withoutMargin = (tax: MaybeTax): Tax => ({ ...tax, markup: null, discount: null })

/**
 * The record of a new document over the lines of others: theirs, where there is one alone or all have the same in percent. Else each line
 * brings along what was agreed, and nothing comes on top. A deck of 1,000.00 with 10 percent off and stairs of 500.00 with a markup of 20
 * percent are one invoice of 1,500.00: in it, the deck's line has a discount of 100.00 of its own, that of the stairs a markup of 100.00.
 */
export function commonTax(sources: Pick<StoredDocument, 'tax'>[], usual?: Tax): MaybeTax {
  const [first, ...others] = sources
  if (!first) return usual
  if (!others.every(({ tax }) => countAlike(first.tax, tax))) return withoutMargin(usual)
  return first.tax ?? neutralTax(usual)
}

/** In cents: what a line comes to, and what markup and discount of its document make of it. */
interface Share { amount: number, markup: number, discount: number, details: Tax['details'] }

/** `isWhole`: the record of the document goes along, and a fixed discount with it. */
function sharesOf(project: StoredDocument, items: ShoppingItem[], isWhole = false) {
  const { tax } = project
  const shares = new Map<ShoppingItem, Share>()
  const { discountAmount } = recomputeTotals({
    items, tax, project, write: (line, { markup, discount }) => shares.set(line, {
      amount: toCents((line.customPrice ?? 0) * (line.customQuantity ?? 0)), markup: toCents(markup), discount: toCents(discount),
      details: line.tax ? line.tax.details : rates(tax),
    }),
  })
  const ofLines = [...shares.values()].reduce((sum, { discount }) => sum + discount, 0)
  const plain = [...shares].flatMap(([line, share]) => (line.tax ? [] : [share]))
  // Lines that all have taxes of their own share what is taken off the document, too.
  const sharing = plain.length || isWhole ? plain : [...shares.values()]
  if (!isWhole || tax?.discountMode !== MarkupMode.Amount) shareDiscount(sharing, toCents(discountAmount) - ofLines, tax)
  return shares
}

/** Each gets its part by what it comes to, of a line with taxes of its own so much that with these it comes to the same. */
function shareDiscount(shares: Share[], discount: number, tax: MaybeTax) {
  const taxed = (tax: MaybeTax) => rates(tax).reduce((sum, { rate }) => sum + (rate ?? 0) / 100, 1)
  let base = shares.reduce((sum, { amount, markup }) => sum + amount + markup, 0)
  let left = discount
  for (const share of shares) {
    const marked = share.amount + share.markup
    // Lines of which one takes back the other come to nothing together.
    const part = whole(base ? left * marked / base : marked * (tax?.discount ?? 0) / 100)
    share.discount += whole(part * taxed(tax) / taxed(share))
    left -= part
    base -= marked
  }
}

/**
 * The share as a record of the line's own. Of a line that gives money back both amounts are negative, which no record takes: each counts
 * as the other. A markup that reads as the document's would count as a part of that one.
 */
function ownTax({ markup, discount, details }: Share, target: MaybeTax): Tax {
  const added = toAmount(Math.max(markup, 0) - Math.min(discount, 0))
  const isMistaken = added && added === target?.markup
  return {
    markup: added + (isMistaken ? 0.0001 : 0), markupMode: MarkupMode.Amount,
    discount: toAmount(Math.max(discount, 0) - Math.min(markup, 0)), discountMode: MarkupMode.Amount, details,
  }
}

/**
 * Whether the markup of a document makes the same of a line wherever it stands. Prices are cut to whole cents, which is much for many
 * pieces, and the last line of a document takes what others lost.
 */
function isSteady(line: ShoppingItem, { amount, markup }: Share, tax: MaybeTax) {
  const exact = tax?.markupMode === MarkupMode.Amount ? toCents(tax.markup) : whole(amount * (tax?.markup ?? 0) / 100)
  const fewCents = 3
  return Math.abs(markup - exact) <= fewCents && amount + exact - roundDownItemPrice(line, amount + exact) <= fewCents
}

const isCounted = (line: ShoppingItem) => !isItemGroup(line) && line.custom !== ShoppingItemOp.Delete

/**
 * The lines of one document for another, where they come to what was agreed, but for some cents. `tax` is the record of the other one;
 * `isWhole`: it was taken from the source, and no other lines will stand beside these.
 */
export function agreedLines(source: StoredDocument, lines: ShoppingItem[], tax: MaybeTax, isWhole = false): ShoppingItem[] {
  const isPlain = countAlike(source.tax, tax)
  const shares = isWhole ? undefined : sharesOf(source, lines.filter(isCounted))
  return lines.filter(isCounted).map((line) => {
    const { elementId, groupName, itemSubGroupLevels, status, ...agreed } = line
    const share = shares?.get(line)
    // Such a line takes no part in the markup of its document.
    const hasOwnMarkup = line.tax && (line.tax.markup ?? 0) !== (tax?.markup ?? 0)
    return !share || (isPlain && (hasOwnMarkup || isSteady(line, share, tax))) ? agreed : { ...agreed, tax: ownTax(share, tax) }
  })
}

/** What was worked, bought or driven beside a job has its own price: the markup and discount of the job are not for it, its taxes are. */
export const besideAgreed = (line: ShoppingItem, tax: MaybeTax): ShoppingItem =>
  (tax?.markup || tax?.discount ? { ...line, tax: { markup: 0, discount: 0, details: rates(tax) } } : line)

/** A job as one line, as yet without a price. */
export const jobLine = ({ name }: StoredDocument): ShoppingItem =>
  ({ typeId: ItemType.Item, customName: name, customQuantity: 1, custom: ShoppingItemOp.Add })

/** A whole job as one line, or as several where parts of it are taxed otherwise. */
export function agreedSum(job: StoredDocument, lines: ShoppingItem[], tax: MaybeTax, isWhole = false): ShoppingItem[] {
  const isPlain = isWhole || countAlike(job.tax, tax)
  const sums = new Map<string, Share>()
  for (const [line, share] of sharesOf(job, lines.filter(isCounted), isWhole)) {
    const key = isPlain && !line.tax ? '' : JSON.stringify(rates(share))
    const sum = sums.get(key) ?? { amount: 0, markup: 0, discount: 0, details: share.details }
    for (const part of ['amount', 'markup', 'discount'] as const) sum[part] += share[part]
    sums.set(key, sum)
  }
  const line = jobLine(job)
  if (!sums.size) return [line]
  // Many cheap pieces lose more by rounding than their sum does.
  const isOwn = (key: string, sum: Share) => !!key || !isSteady(line, sum, tax)
  return [...sums].map(([key, sum]) => ({ ...line, customPrice: toAmount(sum.amount), ...isOwn(key, sum) && { tax: ownTax(sum, tax) } }))
}
