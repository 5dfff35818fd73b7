import type { Contract } from '../../model/documents/contract'
import type { Project } from '../../model/documents/project'
import { analyticsService } from '../core/device/analytics'
import { askDialog } from '../core/dialogs/dialogs'
import { res } from '../core/texts/texts'
import EditContract from './EditContract.vue'

/** Opens a contract of a document or of the business. Resolves to whether it changed; the caller must then save the document. */
export async function showContract(request: { contract?: Contract, project?: Project } = {}) {
  if (request.project?.isFrozen) return false
  analyticsService.sendEvent('show-contract')
  const props = { request }
  return !!await askDialog<true>(EditContract, { title: res('CONTRACT.CONTRACT'), wide: true, noScroll: true, scrollOff: true, props })
}
