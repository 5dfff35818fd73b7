import { toAmount, toCents } from '../cents'
import type { InvoiceInfo } from './invoiceInfo'
import { legacyTotals } from './legacyTotals'
import { PaymentScheduleType, scheduledPayments, type PaymentScheduleDetail } from './paymentSchedule'
import type { Project } from './project'
import { getDepositAmount } from './projectHelper'
import { applyTaxes, type DocumentTotals, type Lines, type MaybeTax, type WriteLine } from './totalsCalculator'

/** The totals below the lines of a document. */
export interface ShownTotals extends DocumentTotals {
  /** The total less what is paid. */
  balance: number
  /** The rows of the payment schedule on which something is due. */
  scheduledPaymentsDetails: PaymentScheduleDetail[]
}

interface Shown {
  items: Lines
  tax: MaybeTax
  project?: Project | null
  /** The record whose `balance` is updated. */
  invoice?: InvoiceInfo | null
  write?: WriteLine
}

/** Adds up lines, with or without a document. Deposit and schedule are based on the total that the server has stored. */
export function recomputeTotals({ items, tax, project, invoice, write }: Shown): ShownTotals {
  const totals = project && !project.appVersion ? legacyTotals(items, tax, write) : applyTaxes(items, tax, write)
  const { paidAmount, paymentSchedule } = project ?? {}
  const balance = toAmount(toCents(totals.estimatedCostWithTax) - toCents(paidAmount))
  if (invoice) invoice.balance = balance
  return {
    ...totals, balance,
    // When a business changes to a single payment, the rows of its schedule are kept but don't count.
    scheduledPaymentsDetails: paymentSchedule?.typeId === PaymentScheduleType.Split
      ? scheduledPayments(paymentSchedule.details ?? [], getDepositAmount(project!), paidAmount)
      : [],
  }
}
