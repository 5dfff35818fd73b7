import type { Project } from '../../model/documents/project'
import { isOffer, ProjectType } from '../../model/documents/projectType'
import type { Server } from '../core/server'
import type { MemberContext } from '../core/route'
import { DocumentEvent, noteEvent } from '../history/eventLog'
import { updateInvoicedStatus } from './billingUpdates'
import { billedBy, isSplit } from './billedWork'
import type { StoredDocument } from './documentStore'
import { noteSource } from './madeFrom'
import { billWhole, inheritEstimates } from './work'

/** The event that a new document gets in its history, by the type of its source. */
export const sources: Partial<Record<ProjectType, DocumentEvent>> = {
  [ProjectType.Estimate]: DocumentEvent.EstimateSource, [ProjectType.BidResponse]: DocumentEvent.EstimateSource,
  [ProjectType.Invoice]: DocumentEvent.InvoiceSource, [ProjectType.Lead]: DocumentEvent.LeadSource,
  [ProjectType.WorkJob]: DocumentEvent.JobSource,
}
/** The event that the source gets in its history, by the type of the new document. */
const results: Partial<Record<ProjectType, DocumentEvent>> = {
  [ProjectType.Estimate]: DocumentEvent.EstimateCreated, [ProjectType.Invoice]: DocumentEvent.InvoiceCreated,
  [ProjectType.WorkJob]: DocumentEvent.JobCreated,
}
const sourceEvent = ({ typeId }: Project) => sources[typeId ?? ProjectType.Estimate]

/** The document from which another one is made. `isOwn`: it belongs to the caller's business. */
export interface Source { project: StoredDocument, isOwn: boolean }

/** Returns the document from which the caller wants to make another one. */
export function sourceOf({ documents }: Server, ctx: MemberContext, id: unknown): Source | undefined {
  if (!id || !/^(\d+|[\w-]{43})$/.test(String(id))) return undefined
  const project = documents.get(documents.read(ctx, id as string).id)!
  return { project, isOwn: documents.isOwn(ctx, project.id) }
}

/**
 * Tells whether a new document is for the work of its source, such as the invoice of a job. A copy is for other work, and so is an
 * estimate, unless it is made from a job.
 */
export const isForSameWork = (typeId: Project['typeId'], { project, isOwn }: Source) =>
  isOwn && !!sourceEvent(project) && (isOffer(typeId) ? project.typeId === ProjectType.WorkJob : project.typeId !== typeId)

/** Connects a new document with its source: in both histories, and for the same work also in what is billed and paid. */
export function connectToSource(server: Server, made: StoredDocument, source: Source) {
  const { db, documents, payments } = server
  const { project, isOwn } = source
  const [event, result] = [sourceEvent(project), results[made.typeId!]]
  if (event && isForSameWork(made.typeId, source)) {
    // An estimate, invoice or job takes over the whole work, a list of materials only a part.
    noteSource(db, made.id, event, project.id, !!result)
    if (!isOffer(made.typeId)) inheritEstimates(db, made.id, project.id)
    if (made.typeId === ProjectType.Invoice) {
      // Jobs whose lines are removed from the invoice of their estimate can be billed later.
      if (!isOffer(project.typeId) || !isSplit(db, project.id)) billWhole(db, made.id, project.id)
      updateInvoicedStatus(server, billedBy(db, made.id))
      payments.takeOver(made.id)
      payments.closeDeposit(made.id)
    }
  } else if (event) noteEvent(db, made.id, event, project.id)
  if (!isOwn) return
  if (result) noteEvent(db, project.id, result, made.id)
  for (const follow of documents.onNewStatus) follow(made)
}
