import { toAmount, toCents, whole } from '../cents'
import { DepositMode } from './paymentSchedule'
import type { Project } from './project'
import { isWork, ProjectType } from './projectType'
import { isItemGroup } from './itemHelper'

/** What the document asks for before the work begins; null when it asks for nothing. Nobody pays on a job. */
export function getDepositAmount({ typeId, requestDeposit, depositMode, deposit, estimatedCostWithTax }: Project) {
  if (!requestDeposit || isWork(typeId)) return null
  const total = toCents(estimatedCostWithTax)
  return toAmount(depositMode === DepositMode.Amount ? Math.min(toCents(deposit), total) : whole(total * (deposit ?? 0) / 100))
}

/** A price of 0 counts as missing. */
export const hasMissingPrices = ({ items }: Project) =>
  !!items?.some((item) => !isItemGroup(item) && !item.customPrice && !item.price)

const roots: { [type in ProjectType]?: string } = {
  [ProjectType.Invoice]: 'invoice', [ProjectType.Estimate]: 'estimate', [ProjectType.Project]: 'project', [ProjectType.WorkJob]: 'job',
  [ProjectType.BidRequest]: 'request', [ProjectType.Lead]: 'lead',
}

/** How addresses of such documents begin. */
export const getBaseUrl = (typeId: ProjectType | null | undefined) => roots[typeId!] ?? 'estimate'

/** How the addresses of the screens begin that can show the document; the first is the one to go to. */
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
