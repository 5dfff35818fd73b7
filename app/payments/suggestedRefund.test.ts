import { expect, test } from 'vitest'
import type { Payment } from '../../model/documents/payment'
import { suggestedRefund } from './suggestedRefund'

test.each([
  ['the newest payment', [50, 100], 100],
  ['a refunded payment is skipped', [50, 100, -100], 50],
  ['a payment refunded in parts is skipped', [50, 100, -60, -40], 50],
  ['no amount if everything was refunded', [50, -50], undefined],
])('the suggested refund: %s', (_name, amounts, expected) => {
  const payments = amounts.map((amount): Payment => ({ amount: amount > 0 ? amount + 3 : amount, feeAmount: amount > 0 ? 3 : 0, paymentType: 'stripe', approved: true }))
  const others: Payment[] = [{ amount: 70, paymentType: 'cash', approved: true }, { amount: 80, paymentType: 'stripe', approved: false }]
  expect(suggestedRefund({ payments: [...payments, ...others] }, 'stripe')).toBe(expected)
})
