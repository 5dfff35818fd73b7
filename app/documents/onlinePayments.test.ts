import { beforeEach, expect, test, vi } from 'vitest'
import { isWaiting } from '../core/dialogs/waits'
import { freshPage } from '../core/pageState'
import { documentRecords } from './documentRecords'
import { invoiceService } from './invoiceService'
import { onlinePayments } from './onlinePayments'

vi.mock('../core/dialogs/errors')
beforeEach(freshPage)

test.each([
  ['the client pays the next part if the page shows the first as paid', true, 2],
  ['the business still repeats the typed payment', false, 1],
])('after a lost response, "Pay" repeats the payment; later %s', async (_name, isShared, payments) => {
  const { records } = documentRecords()
  records.project = { id: 7, typeId: 1, isShared, paidAmount: 0 }
  const { addPayment } = onlinePayments(records, () => '7')
  const request = vi.spyOn(invoiceService, 'addPayment').mockRejectedValue({ status: 0 })
  const pay = async () => {
    await addPayment({ amount: 500 }, 'stripe')
    return request.mock.lastCall![2]
  }
  const keys = [await pay(), await pay()]
  records.project.paidAmount = 500
  keys.push(await pay())
  expect(new Set(keys).size).toBe(payments)
  expect(keys[1]).toBe(keys[0])
})

test('a client who comes back from the page of PayPal can use the page again', async () => {
  const { records } = documentRecords()
  records.project = { id: 7, typeId: 1 }
  const browser = new EventTarget()
  vi.stubGlobal('addEventListener', browser.addEventListener.bind(browser))
  vi.stubGlobal('location', { assign: vi.fn() })
  vi.spyOn(invoiceService, 'addPayment').mockResolvedValue({ redirectUrl: '/paypal' })
  await onlinePayments(records, () => '7').addPayment({ amount: 500 }, 'paypal')
  expect(isWaiting()).toBe(true)
  browser.dispatchEvent(new Event('pagehide'))
  expect(isWaiting()).toBe(false)
})
