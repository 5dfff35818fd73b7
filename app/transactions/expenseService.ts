import type { Transaction } from '../../model/documents/payment'
import type { Expense, ExpenseCategory, ReceiptAnalysis } from '../../model/transactions'
import { http } from '../core/http/http'
import { recordService } from '../core/http/recordService'
import type { Lists } from '../core/records/pagedList'

/** Requests for expenses, and for the list of expenses and incomes together. */
export const expenseService = {
  ...recordService<Expense>('expense'),
  getExpenses: (query: object) => http.get<Lists<Transaction>>('expenses', query),
  getTransactions: (query: object) => http.get<Lists<Transaction>>('transactions', query),
  /** Stores whether the business has confirmed an expense or income. */
  updateTransaction: (row: Transaction) => http.put(`transaction/${row.id}`, row),
  /** Returns what an uploaded receipt says, as far as it can be read. */
  analyze: (uploadId: number) => http.get<ReceiptAnalysis>('analyze/expense', { uploadId }),
}

export const categoryService = {
  ...recordService<ExpenseCategory>('expensecategories'),
  getCategories: async () => (await http.get<{ all: { id: number, name: string }[] }>('expensecategories')).all,
}
