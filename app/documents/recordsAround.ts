import { isVisible } from '../../model/accessRights'
import type { InvoiceInfo } from '../../model/documents/invoiceInfo'
import type { Project } from '../../model/documents/project'
import { isNewProject } from '../../model/documents/projectId'
import { isOffer } from '../../model/documents/projectType'
import { showroomService } from '../business/showroomService'
import { clientService } from '../client/clientService'
import { getUserProfile } from '../core/user/profile'
import { isSignedIn } from '../core/user/signedIn'
import type { DocumentRecords, LoadFlags } from './documentRecords'
import { keyOf, projectService } from './projectService'

type Requests = { [Name in keyof DocumentRecords]: Promise<DocumentRecords[Name]> | false | 0 | '' | null | undefined }

/**
 * Requests the records that a document's page shows beside the document: those that its screen asks for (`flags`) and the document has.
 * `invoice` was already requested together with the document.
 */
export function recordsAround(project: Project, flags: LoadFlags, invoice?: Promise<InvoiceInfo>) {
  const { id, clientId, frozenClientId, propertyId, showroomId, agendaId, ownedSameTeam } = project
  const shareId = project.shareId ?? undefined
  const isStored = !!id && !isNewProject(project)
  const client = (clientId?: number | null) => flags.client && clientId && clientService.getClient(clientId, shareId)
  return {
    client: client(clientId),
    frozenClient: client(frozenClientId ?? clientId),
    property: client(propertyId),
    showroom: flags.showroom && showroomId && showroomService.getShowroom(showroomId, shareId),
    invoice,
    eventLog: flags.eventLog && isStored && isSignedIn() && projectService.getEventLog(keyOf(project)),
    bid: flags.bid && id && projectService.getBidRequest(keyOf(project)),
    agenda: flags.agenda && agendaId && (!ownedSameTeam || isVisible(getUserProfile().agenda))
      && import('../calendar/agendaService').then(({ agendaService }) => agendaService.getAgendaItem(agendaId, shareId)),
    paymentSourceProjects: flags.client && isStored && isOffer(project.typeId) && ownedSameTeam
      && projectService.getPaymentSourceProjects(id).then(({ projectList }) => projectList),
  } satisfies Requests
}
