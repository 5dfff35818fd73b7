import { expect, test } from 'vitest'
import { asksDeposit, paymentAmounts } from './paymentAmounts'
import { DepositMode, PaymentScheduleType } from './paymentSchedule'
import type { Project } from './project'
import { ProjectStatus } from './projectStatus'
import { recomputeTotals } from './recomputeTotals'
import { ShoppingItemOp, type ShoppingItem } from './shoppingItem'
import { MarkupMode, type Tax } from './tax'

const line = (customQuantity: number, customPrice: number | null, more?: Partial<ShoppingItem>): ShoppingItem =>
  ({ productId: 1, customQuantity, customPrice, ...more })
const rate = (name: string, percent: number, enable = true) => ({ name, rate: percent, enable })
const of = (items: ShoppingItem[], tax?: Tax, project?: Project) => recomputeTotals({ items, tax, project })

test('calculates an estimate with markup, discount, two taxes and a line with its own tax', () => {
  const items = [
    { productId: 0, groupName: 'Kitchen' },
    line(3, 12.5),
    line(2.5, 7),
    line(1, 20, { tax: { markup: 0, discount: 2, discountMode: MarkupMode.Amount, details: [rate('A', 5)] } }),
    line(1, 100, { custom: ShoppingItemOp.Delete }),
  ]
  expect(of(items, { markup: 10, discount: 10, details: [rate('A', 5), rate('B', 7), rate('off', 3, false)] })).toMatchObject({
    estimatedCostBeforeMarkup: 75, markupAmount: 5.5, estimatedCost: 80.5, discountAmount: 8.05,
    projectTaxDetails: [{ ...rate('A', 5), value: 3.62 }, { ...rate('B', 7), value: 3.81 }],
    estimatedCostWithTax: 79.88, balance: 79.88, hasUnknownPrice: false,
  })
  expect(items.map(({ markup, priceWithMarkup, discount, itemTaxTotal }) => [markup, priceWithMarkup, discount, itemTaxTotal])).toEqual([
    [0, null, 0, 0], [3.75, 13.75, 0, 0], [1.75, 7.7, 0, 0], [0, 20, 2, 0.9], [undefined, undefined, undefined, undefined],
  ])
})

test('the price of a piece is the typed one, unless the line has a markup', () => {
  const items = [line(0.25, 65.5), line(0.25, 65.5, { tax: { markup: 10 } }), line(0, 65.5)]
  of(items)
  expect(items.map(({ priceWithMarkup }) => priceWithMarkup)).toEqual([65.5, 72.08, 0])
})

const sent = { appVersion: 1.702 }
test.each<[string, ShoppingItem[], Tax | undefined, Project | undefined, object]>([
  ['no line', [], { details: [rate('A', 5)] }, sent, { estimatedCostWithTax: 0, projectTaxDetails: [{ ...rate('A', 5), value: 0 }] }],
  ['a tax is not calculated on other taxes', [line(1, 100)], { details: [rate('A', 5), rate('B', 7)] }, sent, { estimatedCostWithTax: 112 }],
  ['half a cent is rounded up', [line(1, 0.3)], { details: [rate('A', 5)] }, sent, { estimatedCostWithTax: 0.32 }],
  ['ten times 0.10', Array.from({ length: 10 }, () => line(1, 0.1)), undefined, sent, { estimatedCostWithTax: 1 }],
  ['price missing', [line(2, null), line(1, 5)], undefined, sent, { estimatedCostWithTax: 5, hasUnknownPrice: true }],
  ['a discount above the sum', [line(1, 5)], { discount: 8, discountMode: 1, details: [] }, sent, { estimatedCostWithTax: -3 }],
  ['a discount without rates', [line(1, 5)], { discount: 8 }, sent, { estimatedCostWithTax: 5, discountAmount: 0 }],
  ['typed percentages', [line(1, 100)], { markup: '10 %', details: [] } as unknown as Tax, sent, { estimatedCostWithTax: 110 }],
  ['a fixed markup of a line counts once, not for each piece', [line(4, 10, { tax: { markup: 5, markupMode: 1 } })], undefined, sent, { estimatedCost: 45 }],
  ['an own markup like the document\'s', [line(1, 10, { tax: { markup: 10 } }), line(1, 10)], { markup: 10 }, sent, { markupAmount: 2 }],
  ['prices with markup are whole cents', [line(3, 10)], { markup: 10, markupMode: 1 }, sent, { markupAmount: 9.99, estimatedCost: 39.99 }],
  ['old documents don\'t round prices with markup', [line(3, 10)], { markup: 10, markupMode: 1 }, {}, { markupAmount: 10, estimatedCost: 40 }],
  ['old documents also tax lines with their own taxes', [line(1, 100, { tax: { details: [rate('A', 10)] } })], { details: [rate('B', 10)] }, {},
    { estimatedCost: 110, estimatedCostWithTax: 121 }],
  ['paid in part', [line(1, 100)], undefined, { ...sent, paidAmount: 30.1 }, { balance: 69.9 }],
])('totals: %s', (_name, items, tax, project, totals) => {
  expect(of(items, tax, project)).toMatchObject(totals)
})

test('the markup is spread over all lines, except for rounding differences of a few cents', () => {
  for (let seed = 1; seed < 300; seed++) {
    const items = Array.from({ length: 1 + seed % 7 }, (_, index) => line(1 + seed * (index + 3) % 5, seed * 37 * (index + 1) % 9973 / 100))
    const { estimatedCost, estimatedCostBeforeMarkup, markupAmount } = of(items, { markup: seed / 10, details: [] })
    const lines = items.reduce((sum, item) => sum + item.customQuantity! * item.priceWithMarkup!, 0)
    expect(lines).toBeCloseTo(estimatedCost, 5)
    expect(Math.abs(estimatedCostBeforeMarkup * seed / 1000 - markupAmount)).toBeLessThan(0.06)
  }
})

const half = { requestDeposit: true, depositMode: DepositMode.Percent, deposit: 30, estimatedCostWithTax: 1000 }
const rows = [{ amount: 100 }, { amount: 250 }, { amount: 150, checked: true }]
const split = { typeId: PaymentScheduleType.Split, details: rows }
test.each<[string, Project, number[], number]>([
  ['a deposit', half, [], 300],
  ['the rest of it', { ...half, paidAmount: 100 }, [], 200],
  ['the rest of it, on the invoice', { ...half, paidAmount: 100, status: ProjectStatus.Invoiced }, [], 200],
  ['all', { ...half, paidAmount: 300 }, [], 700],
  ['more than all', { estimatedCostWithTax: 100, paidAmount: 110 }, [], 10],
  ['the first row', { estimatedCostWithTax: 500, paymentSchedule: split }, [100, 250, 150], 100],
  ['the rest of a row', { estimatedCostWithTax: 500, paidAmount: 130, paymentSchedule: split }, [220, 150], 220],
  ['what was ticked', { ...half, paidAmount: 400, paymentSchedule: { ...split, balanceChecked: true, balanceAmount: 20 } }, [250, 150], 170],
  ['all rows are paid', { estimatedCostWithTax: 520, paidAmount: 500, paymentSchedule: split }, [], 20],
])('the next payment is: %s', (name, project, due, next) => {
  expect(of([], {}, { ...sent, ...project }).scheduledPaymentsDetails.map(({ amount }) => amount)).toEqual(due)
  expect(paymentAmounts.next(project, null, name === 'what was ticked')).toBe(next)
  expect(asksDeposit(project)).toBe(['a deposit', 'the rest of it'].includes(name))
})

test('a canceled document asks for no deposit, but the replaced version of an estimate still shows it', () => {
  const { Canceled, Deleted } = ProjectStatus
  const states = [{ status: Canceled }, { status: Deleted }, { status: Canceled, isReplaced: true }]
  expect(states.map((state) => asksDeposit({ ...half, ...state }))).toEqual([false, false, true])
})
