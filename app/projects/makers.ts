import { ProjectType } from '../../model/documents/projectType'
import { analyticsService } from '../core/device/analytics'
import { askDialog } from '../core/dialogs/dialogs'
import { showError } from '../core/dialogs/errors'
import { underWait } from '../core/dialogs/waits'
import { res } from '../core/texts/texts'
import type { ProjectChoice, ProjectPickerOptions } from '../documents/documentParties'
import EstimateMaker from './EstimateMaker.vue'
import InvoiceMaker from './InvoiceMaker.vue'
import { invoiceSections } from './invoiceSections'
import { makerService, type InvoiceMakerOptions, type MakerOptions } from './makerService'
import ProjectMaker from './ProjectMaker.vue'
import ProjectPicker from './ProjectPicker.vue'

/** Opens the dialog to make an invoice from jobs, hours, expenses and mileages. If the user may see none of them, makes it at once. */
export async function showInvoiceMaker({ isFirst, ...options }: InvoiceMakerOptions & { isFirst?: boolean }): Promise<number | undefined> {
  const { projectId = null, clientId = null, addToProjectId = null } = options
  analyticsService.sendEvent('show-invoice-maker', `projectId: ${projectId}, clientId: ${clientId} addToProjectId: ${addToProjectId}`)
  if (invoiceSections(options).length) return askDialog<number>(InvoiceMaker, { title: res('INVOICE.MAKER'), props: { options } })
  try {
    // If a colleague has just made the first invoice, the server returns that one instead of a second.
    return await underWait(() => makerService().postInvoiceMaker({ ...options, isFirst }))
  } catch (failure) {
    showError(failure)
  }
}

export const showEstimateMaker = (options: MakerOptions) =>
  askDialog<number>(EstimateMaker, { title: res('ESTIMATE.MAKER'), props: { options } })

/** Opens the dialog to make a project from the lines of an estimate or a job. */
export const showProjectMaker = (options: { parentProjectId: number }) =>
  askDialog<number>(ProjectMaker, { title: res('PROJECT.MAKER'), props: { sourceId: options.parentProjectId } })

/** Lets the user choose or create a job or project. Resolves to an empty record after "Clear Selection", to undefined after "Cancel". */
export function selectProject(options: ProjectPickerOptions = {}) {
  const { Invoice, WorkJob, Project } = ProjectType
  const { typeIds = [WorkJob, Project] } = options
  const isForInvoices = typeIds.includes(Invoice) && ![WorkJob, Project].every((type) => typeIds.includes(type))
  return askDialog<ProjectChoice>(ProjectPicker, { title: res(isForInvoices ? 'BD.SELINVOICE' : 'BD.SELJOBPROJECT'), props: options, scrollOff: true })
}
