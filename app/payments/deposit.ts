import { DepositMode } from '../../model/documents/paymentSchedule'
import type { Project } from '../../model/documents/project'
import { remembered } from '../core/records/remembered'

export type Deposit = Pick<Project, 'deposit' | 'depositMode' | 'estimatedCostWithTax'>

/** Returns a ref with the mode of the last deposit, percent or amount. New deposits start with it. */
export const usualMode = () => remembered<DepositMode>('default-deposit-mode', DepositMode.Percent)

/** Returns a copy of a document's deposit for editing. */
export const depositOf = ({ deposit, depositMode, estimatedCostWithTax }: Project): Deposit =>
  ({ deposit, depositMode: deposit ? depositMode : usualMode().value, estimatedCostWithTax })

/** Returns whether the deposit is at most the total of the document. */
export function isDepositValid({ deposit, depositMode, estimatedCostWithTax }: Deposit) {
  const most = depositMode === DepositMode.Amount ? estimatedCostWithTax ?? 0 : 100
  return !deposit || (deposit > 0 && deposit <= most)
}
