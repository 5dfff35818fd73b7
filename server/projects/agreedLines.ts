import { roundCents, toAmount, toCents } from '../../model/cents'
import { isItemGroup } from '../../model/documents/itemHelper'
import { recomputeTotals } from '../../model/documents/recomputeTotals'
import { ItemType, ShoppingItemOp, type ShoppingItem } from '../../model/documents/shoppingItem'
import { MarkupMode, type Tax } from '../../model/documents/tax'
import { roundDownItemPrice } from '../../model/documents/totalsCalculator'
import { differs } from '../../model/objects'
import type { StoredDocument } from '../documents/documentStore'
import { ratesOf } from '../documents/lineStore'
import { neutralTax } from '../documents/newDocument'

type MaybeTax = Tax | null | undefined

/** Returns the parts of a tax record that change prices, to compare them. Without a list of tax rates, its discount doesn't count. */
const pricing = (tax: MaybeTax) => {
  const { markup, markupMode, discount, discountMode, details } = tax ?? {}
  const of = (amount: unknown, mode: unknown) => (amount ? [amount, mode ?? 0] : [])
  return [of(markup, markupMode), of(details && discount, discountMode), ratesOf(tax).map(({ name, rate }) => [name, rate])]
}
const isInPercent = ({ markup, markupMode, discount, discountMode }: Tax) =>
  !(markup && markupMode === MarkupMode.Amount) && !(discount && discountMode === MarkupMode.Amount)
/** Tells whether two tax records change all prices alike. Fixed amounts never do: they depend on the other lines. */
const countAlike = (a: MaybeTax, b: MaybeTax) => isInPercent(a ?? {}) && !differs(pricing(a), pricing(b))

/** Returns a tax record without markup and discount, for lines whose prices are final except for taxes. */
export const withoutMargin = (tax: MaybeTax): Tax => ({ ...tax, markup: null, discount: null })

/**
 * Returns the tax record for a new document with the lines of other documents. If there is only one source, or all have the same
 * percentages, it is theirs. Otherwise it has no markup and discount, and each line keeps its own: a deck for 1,000.00 with 10 percent off
 * and stairs for 500.00 with a markup of 20 percent become an invoice for 1,500.00, where the line of the deck has a discount of 100.00 and
 * that of the stairs a markup of 100.00.
 *
 * `isWhole`: the new document has all lines of one source and no others. Only then is a fixed markup or discount taken over.
 */
export function commonTax(sources: Pick<StoredDocument, 'tax'>[], usual?: Tax, isWhole = sources.length === 1): MaybeTax {
  const [first] = sources
  if (!first) return usual
  const isCommon = isWhole || sources.every(({ tax }) => countAlike(first.tax, tax))
  return isCommon ? first.tax ?? neutralTax(usual) : withoutMargin(usual)
}

/** The amount of a line in cents, and its share of the markup and discount of its document. */
interface Share { amount: number, markup: number, discount: number, details: Tax['details'] }

/** Returns the share of each line. `isWhole`: the new document gets the same tax record, so a fixed discount isn't shared out. */
function sharesOf(project: StoredDocument, items: ShoppingItem[], isWhole = false) {
  const { tax } = project
  const shares = new Map<ShoppingItem, Share>()
  const { discountAmount } = recomputeTotals({
    items, tax, project, write: (line, { markup, discount }) => shares.set(line, {
      amount: toCents((line.customPrice ?? 0) * (line.customQuantity ?? 0)), markup: toCents(markup), discount: toCents(discount),
      details: line.tax ? line.tax.details : ratesOf(tax),
    }),
  })
  const ofLines = [...shares.values()].reduce((sum, { discount }) => sum + discount, 0)
  const plain = [...shares].flatMap(([line, share]) => (line.tax ? [] : [share]))
  // Lines with taxes of their own get no part of the document's discount, unless all lines have such taxes.
  const sharing = plain.length || isWhole ? plain : [...shares.values()]
  if (!isWhole || tax?.discountMode !== MarkupMode.Amount) shareDiscount(sharing, toCents(discountAmount) - ofLines, tax)
  return shares
}

/** Shares out a discount in proportion to the amounts, so that the total with taxes is right, even if lines have different taxes. */
function shareDiscount(shares: Share[], discount: number, tax: MaybeTax) {
  const taxed = (tax: MaybeTax) => ratesOf(tax).reduce((sum, { rate }) => sum + (rate ?? 0) / 100, 1)
  let base = shares.reduce((sum, { amount, markup }) => sum + amount + markup, 0)
  let left = discount
  for (const share of shares) {
    const marked = share.amount + share.markup
    // If the amounts add up to zero, for example because of a returned item, each line gets the percentage instead.
    const part = roundCents(base ? left * marked / base : marked * (tax?.discount ?? 0) / 100)
    share.discount += roundCents(part * taxed(tax) / taxed(share))
    left -= part
    base -= marked
  }
}

/**
 * Converts a share to a tax record for the line. In a line that gives money back, markup and discount are negative, which a tax record
 * doesn't allow: a negative markup becomes a discount, and vice versa. A markup that equals that of the document would be taken for a part
 * of it, so it is changed by 0.0001.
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
 * Tells whether the markup of a document gives a line the same amount in any other document, except for a few cents. Rounding can prevent
 * this: with many pieces it changes the amount a lot, and the last line gets what the others lost.
 */
function isSteady(line: ShoppingItem, { amount, markup }: Share, tax: MaybeTax) {
  const exact = tax?.markupMode === MarkupMode.Amount ? toCents(tax.markup) : roundCents(amount * (tax?.markup ?? 0) / 100)
  const fewCents = 3
  return Math.abs(markup - exact) <= fewCents && amount + exact - roundDownItemPrice(line, amount + exact) <= fewCents
}

/** Tells whether a line has a price: headings and deleted lines have none. */
export const isCounted = (line: ShoppingItem) => !isItemGroup(line) && line.custom !== ShoppingItemOp.Delete

/** Returns a line with the name of a job, for a job without lines. It has no price yet. */
const jobLine = ({ id, name }: StoredDocument): ShoppingItem =>
  ({ typeId: ItemType.Item, customName: name, customQuantity: 1, custom: ShoppingItemOp.Add, entries: [`project ${id}`] })

/**
 * Converts the lines of a document for another one, where they cost what was agreed, except for some cents. `tax` is the tax record of the
 * other document. `isWhole`: that record comes from the source, and the other document has no other lines.
 */
export function agreedLines(source: StoredDocument, lines: ShoppingItem[], tax: MaybeTax, isWhole = false): ShoppingItem[] {
  const counted = lines.filter(isCounted)
  if (!counted.length) return [jobLine(source)]
  const isPlain = countAlike(source.tax, tax)
  const shares = isWhole ? undefined : sharesOf(source, counted)
  return counted.map((line) => {
    const { elementId, groupName, itemSubGroupLevels, calculatedIn, status, ...agreed } = line
    const share = shares?.get(line)
    // A line with a markup of its own gets no share of the markup of the document.
    const hasOwnMarkup = line.tax && (line.tax.markup ?? 0) !== (tax?.markup ?? 0)
    return !share || (isPlain && (hasOwnMarkup || isSteady(line, share, tax))) ? agreed : { ...agreed, tax: ownTax(share, tax) }
  })
}

/** Converts a job to a single line, or to one line for each combination of taxes. Each of them is for all work of the job. */
export function agreedSum(job: StoredDocument, lines: ShoppingItem[], tax: MaybeTax, isWhole = false): ShoppingItem[] {
  const counted = lines.filter(isCounted)
  if (!counted.length) return [jobLine(job)]
  const isPlain = isWhole || countAlike(job.tax, tax)
  const sums = new Map<string, Share>()
  for (const [line, share] of sharesOf(job, counted, isWhole)) {
    const key = isPlain && !line.tax ? '' : JSON.stringify(ratesOf(share))
    const sum = sums.get(key) ?? { amount: 0, markup: 0, discount: 0, details: share.details }
    for (const part of ['amount', 'markup', 'discount'] as const) sum[part] += share[part]
    sums.set(key, sum)
  }
  const line = { ...jobLine(job), entries: [...new Set(counted.flatMap(({ entries }) => entries ?? []))] }
  // Rounding loses more on many cheap pieces than on their sum, so the sum may need a markup and discount of its own.
  const isOwn = (key: string, sum: Share) => !!key || !isSteady(line, sum, tax)
  return [...sums].map(([key, sum]) => ({ ...line, customPrice: toAmount(sum.amount), ...isOwn(key, sum) && { tax: ownTax(sum, tax) } }))
}
