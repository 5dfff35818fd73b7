import { effectScope, nextTick, reactive } from 'vue'
import { beforeEach, expect, test, vi } from 'vitest'
import { DepositMode, PaymentScheduleType, type PaymentScheduleDetail } from '../../model/documents/paymentSchedule'
import { paymentScheduleController, type ScheduleProps } from './paymentScheduleController'
import { paymentsService } from './paymentsService'

const flush = () => vi.advanceTimersByTimeAsync(0)

/** Opens the schedule for a total of 1,000.00: a deposit of 30 percent, then payments of 200 and 300. */
async function schedule(props: Partial<ScheduleProps> = {}, amounts = [200, 300], typeId = PaymentScheduleType.Split) {
  const details = amounts.map((amount, index): PaymentScheduleDetail => ({ id: index + 1, amount }))
  vi.spyOn(paymentsService, 'loadPaymentSchedule').mockResolvedValue({ typeId, details })
  const change = vi.fn()
  const given = reactive({ projectId: 1, total: 1000, deposit: 30, depositMode: DepositMode.Percent, ...props })
  const view = effectScope().run(() => paymentScheduleController(given, change))!
  await view.load()
  const ticks = () => [...view.rows().map((row) => (row.paid ? 'paid' : row.checkReadOnly ? 'fixed' : !!row.checked)), view.isBalanceNext() ? 'fixed' : view.balanceChecked]
  return { given, view, change, ticks }
}

beforeEach(() => {
  vi.useFakeTimers()
  vi.restoreAllMocks()
})

test.each([
  ['nothing is paid: the deposit comes first', 0, [false, false, false], 200],
  ['the deposit is paid: the first row is next', 300, ['fixed', false, false], 200],
  ['a row is paid', 500, ['paid', 'fixed', false], 200],
  ['all rows are paid: the balance is next', 800, ['paid', 'paid', 'fixed'], 200],
  ['a part of the balance is paid', 900.1, ['paid', 'paid', 'fixed'], 99.9],
])('%s', async (_name, paid, expected, balance) => {
  const { view, ticks } = await schedule({ paid })
  expect([ticks(), view.balance()]).toEqual([expected, balance])
})

test('after the total was reduced, the scheduled payments ask the client for no more than the new total', async () => {
  const { view } = await schedule({ paid: 300, total: 700, deposit: 300, depositMode: DepositMode.Amount })
  expect([view.rows().map(({ due }) => due), view.balance()]).toEqual([[200, 200], 0])
})

test('ticking a payment includes all before it, and unticking one removes all after it', async () => {
  const { view, change, ticks } = await schedule({ paid: 300 })
  view.check(true)
  expect(ticks()).toEqual(['fixed', true, true])
  expect(change.mock.lastCall![0]).toMatchObject({ balanceChecked: true, balanceAmount: 200 })
  view.check(false, view.rows()[1])
  expect(ticks()).toEqual(['fixed', false, false])
  expect(change.mock.lastCall![0]).toMatchObject({ balanceChecked: false, balanceAmount: 0 })
})

test('after a payment, the page asks for the next row', async () => {
  const { given, view, change, ticks } = await schedule({ paid: 300 })
  view.check(true)
  given.paid = 500
  await nextTick()
  expect(ticks()).toEqual(['paid', 'fixed', false])
  expect(change.mock.lastCall![0]).toMatchObject({ items: [{ paid: true }, { checked: true }], balanceAmount: 0 })
})

test('a schedule with a single payment has no rows, and a deposit above the total makes the balance negative', async () => {
  const { view } = await schedule({ deposit: 1200, depositMode: DepositMode.Amount }, [200], PaymentScheduleType.Full)
  expect([view.rows(), view.balance()]).toEqual([[], -200])
})

test('all edited rows are saved before the rows are reloaded, and a refused row is sent again', async () => {
  const save = vi.spyOn(paymentsService, 'updatePaymentScheduleDetail').mockResolvedValue({} as never)
  vi.spyOn(paymentsService, 'deletePaymentScheduleDetail').mockResolvedValue(undefined)
  const { view } = await schedule({ showHeader: true })
  save.mockRejectedValueOnce({ status: 500 })
  view.edit(view.rows()[0], { name: 'Walls' })
  view.edit(view.rows()[1], { amount: 310 })
  await vi.advanceTimersByTimeAsync(250)
  expect(save.mock.calls.map(([row]) => row.id)).toEqual([1])
  view.deleteRow({ id: 9 })
  await flush()
  expect(save.mock.calls.map(([row]) => row.id).slice(1).sort()).toEqual([1, 2])
})
