import { endOfTheMonth, firstOfTheMonth } from '../../model/dates/dates'
import type { Project } from '../../model/documents/project'
import { isWork } from '../../model/documents/projectType'
import { canInvoiceWork, invoiceWork } from '../client/invoiceWork'
import { showError } from '../core/dialogs/errors'
import { confirm } from '../core/dialogs/messages'
import { underWait } from '../core/dialogs/waits'
import { navigateTo } from '../core/navigation/navigation'
import { res } from '../core/texts/texts'
import { businessDate } from '../core/user/businessDates'
import { projectService } from './projectService'

/**
 * Resolves to whether the first or another invoice for some work is to be made. If the work is billed already, asks the user, who can open
 * that invoice instead.
 */
export async function newInvoiceWanted({ id, typeId }: Project): Promise<'first' | 'another' | undefined> {
  try {
    const { projectList: [{ invoiceProjectId }] } = await underWait(() => projectService.getPaymentSourceProjects(id!))
    if (!invoiceProjectId) return 'first'
    // Closing the question neither makes an invoice nor opens the existing one.
    return await new Promise((answer) => {
      confirm({
        caption: res('QV.CONFIRM'), msg: res(isWork(typeId) ? 'BD.CREATEJOBINVOICECONF' : 'BD.CREATEINVOICECONF'),
        yes2Text: 'BD.CREATENEWONE', yes2: () => answer('another'),
        yesText: 'BD.OPENEXISTING', yes: () => navigateTo(`/invoice/${invoiceProjectId}`), noText: 'QV.CANCEL',
      }).then(() => answer(undefined))
    })
  } catch (failure) {
    showError(failure)
  }
}

/** Returns the months since a job or project was created. The invoice maker offers the work of this period. */
export const workPeriod = ({ createdOn }: Project) =>
  ({ startDate: firstOfTheMonth(businessDate(createdOn ?? Date.now())), endDate: endOfTheMonth(businessDate(Date.now())) })

/** Offers to make an invoice for finished work. `back` leaves the document if the user doesn't want one. */
export async function offerInvoice(project: Project, back: () => unknown) {
  if (!canInvoiceWork()) return
  if (!await confirm({ caption: res('QV.CONFIRM'), msg: res('QV.JOBTOINVOICE') })) return back()
  const wanted = await newInvoiceWanted(project)
  if (wanted) await invoiceWork({
    projectId: Number(project.id), clientId: project.clientId, includeProject: true, isFirst: wanted === 'first', ...workPeriod(project),
  })
}
