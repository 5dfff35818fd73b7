import { DepositMode } from '../../model/documents/paymentSchedule'
import type { Project } from '../../model/documents/project'
import { remembered } from '../core/records/remembered'

export type Deposit = Pick<Project, 'deposit' | 'depositMode' | 'estimatedCostWithTax'>

/** Percent or amount: a new deposit begins with the mode of the last one. */
export const usualMode = () => remembered<DepositMode>('default-deposit-mode', DepositMode.Percent)

/** What a document asks for, to be edited. */
export const depositOf = ({ deposit, depositMode, estimatedCostWithTax }: Project): Deposit =>
  ({ deposit, depositMode: deposit ? depositMode : usualMode().value, estimatedCostWithTax })

/** A deposit is at most the whole total. */
export function isDepositValid({ deposit, depositMode, estimatedCostWithTax }: Deposit) {
  const most = depositMode === DepositMode.Amount ? estimatedCostWithTax ?? 0 : 100
  return !deposit || (deposit > 0 && deposit <= most)
}
