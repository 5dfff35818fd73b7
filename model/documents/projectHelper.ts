import { roundCents, toAmount, toCents } from '../cents'
import { DepositMode } from './paymentSchedule'
import type { Project } from './project'
import { isWork, ProjectType } from './projectType'
import { isItemGroup } from './itemHelper'

/** Returns the deposit that the document asks for; null when it asks for none. Jobs never do. */
export function getDepositAmount({ typeId, requestDeposit, depositMode, deposit, estimatedCostWithTax }: Project) {
  if (!requestDeposit || isWork(typeId)) return null
  const total = toCents(estimatedCostWithTax)
  return toAmount(depositMode === DepositMode.Amount ? Math.min(toCents(deposit), total) : roundCents(total * (deposit ?? 0) / 100))
}

/** Returns whether a line has no price. A price of 0 counts as missing. */
export const hasMissingPrices = ({ items }: Project) =>
  !!items?.some((item) => !isItemGroup(item) && !item.customPrice && !item.price)

const roots: { [type in ProjectType]?: string } = {
  [ProjectType.Invoice]: 'invoice', [ProjectType.Estimate]: 'estimate', [ProjectType.Project]: 'project', [ProjectType.WorkJob]: 'job',
  [ProjectType.BidRequest]: 'request', [ProjectType.Lead]: 'lead',
}

/** Returns the beginning of the address of such documents, such as "invoice". */
export const getBaseUrl = (typeId: ProjectType | null | undefined) => roots[typeId!] ?? 'estimate'

/** Returns the beginnings of all addresses that show the document: first that for the business, last that for clients. */
export function getBaseUrls({ typeId, isInvoice }: Pick<Project, 'typeId' | 'isInvoice'>) {
  if (isInvoice || typeId === ProjectType.Invoice) return ['invoice', 'invoice-preview']
  switch (typeId) {
    case ProjectType.WorkJob: return ['job', 'job-preview']
    case ProjectType.Project: return ['project']
    case ProjectType.BidRequest: return ['request']
    case ProjectType.Lead: return ['lead', 'lead-preview']
    case ProjectType.Estimate: return ['estimate', 'estimate-preview']
    case ProjectType.MaterialList: return ['material-list']
    default: return null
  }
}
