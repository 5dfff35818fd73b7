/*
 * Describes the data of reports, as types only. One flat record serves every kind of report:
 * nearly all fields are optional, and the columns of a report decide which of them are read.
 */
import type { TransactionKind } from '../documents/payment'
import type { DistanceUnit } from '../mileages'

/** A record in a report. Each kind has its own fields; a missing amount leaves its cell empty. */
export interface ReportLine {
  id: number
  /** income, expense, invoice, worklog or mileage; in reports of incomes or expenses the payment method. */
  type?: string | null
  /** Only for incomes and expenses. */
  typeId?: TransactionKind
  date?: string | null
  /**
   * Takes the place of `date` in timesheets.
   */
  startDate?: string | null
  status?: string | null
  name?: string | null
  accountName?: string | null
  clientId?: number | null
  clientName?: string | null
  projectId?: number | null
  projectName?: string | null
  userId?: number
  userName?: string | null
  fullUserName?: string | null
  operationType?: string | null
  /**
   * Compared exactly, so "Fuel" and "fuel" get separate columns.
   */
  category?: string | null
  description?: string | null
  productMappingName?: string | null
  invoiceName?: string | null
  /**
   * Counted in the detailed report only if `type` is income, just as `expenseAmount` needs
   * expense.
   */
  operationAmount?: number | null
  expenseAmount?: number | null
  /**
   * Amounts by name of the tax. An empty name is allowed and gets a general heading.
   */
  expenseTaxes?: Record<string, number>
  amount?: number | null
  rateAmount?: number | null
  serviceRateAmount?: number | null
  /**
   * In seconds: two hours are 7200.
   */
  durationSec?: number | null
  rateTotalAmount?: number | null
  serviceRateTotalAmount?: number | null
  distance?: number | null
  distanceUnit?: DistanceUnit | null
  rate?: number | null
  markupAmount?: number | null
  discountAmount?: number | null
  beforeTaxAmount?: number | null
  /**
   * Same form as `expenseTaxes`, but with separate columns in the detailed report, even for a tax
   * of the same name.
   */
  taxes?: Record<string, number>
  tipAmount?: number | null
  feeAmount?: number | null
  afterTaxAmount?: number | null
  totalPending?: number | null
  totalPaid?: number | null
  totalOverdue?: number | null
  totalInvoiced?: number | null
  totalService?: number | null
  totalExpense?: number | null
  totalServiceExpense?: number | null
  toInvoice?: number | null
}

/**
 * Selects both the headings and the columns in `reportColumns`.
 */
export type ReportKind = 'detailed' | 'client' | 'income' | 'expense' | 'timesheet' | 'mileage' | 'estimate'

export type SimpleReport = Record<'totalPaid' | 'totalOpen' | 'totalOverdue' | 'totalExpenses' | 'totalDistanceAmount', number>
export interface BalanceReportAccount { id: number, name: string, reportedAmount: number, balanceAmount: number }
