import type { Project } from '../../model/documents/project'
import { ProjectStatus } from '../../model/documents/projectStatus'
import { isOffer, isPost, ProjectType } from '../../model/documents/projectType'
import { differs } from '../../model/objects'
import { forbidden, HttpError, notFound } from '../core/httpError'
import type { RequestContext } from '../core/route'
import type { ServerCore } from '../core/server'
import { answeredBid, businessRequestOf } from './bidStore'
import { refuseBilledAnew } from './billedWork'
import { contentFields } from './documentFields'
import { isNameTaken } from './documentNames'
import { isResumed } from './documentStatus'
import type { Documents, StoredDocument } from './documentStore'

/** What the rules need of the server: the store of documents uses them, too. */
type Store = Pick<ServerCore, 'db' | 'kinds'> & { documents: Pick<Documents, 'get' | 'find' | 'own' | 'workspaceOf'> }
interface Change { ctx: RequestContext, old: StoredDocument, next: Project }

const { Accepted, Declined, Deleted } = ProjectStatus

/** Returns the error for a page that shows an outdated state of the document. */
export const outdated = (key: 'documentSent' | 'documentReplaced' | 'statusChanged' | 'signedAlready') =>
  new HttpError(400, key, undefined, { code: 'document_sent' })

/** Tells whether the lines and the content of a document can't be changed any more. Editing it then creates the next version. */
export const isLocked = ({ isFrozen, replacedBy, status }: Project & { replacedBy?: number | null }) =>
  !!isFrozen || !!replacedBy || status === Deleted

/** Refuses sent versions that were edited since, and deleted documents: nobody can change them. */
export function refuseFormer({ replacedBy, status }: StoredDocument) {
  if (replacedBy) throw outdated('documentReplaced')
  if (status === Deleted) throw notFound()
}

/**
 * Refuses changes of a document that the caller may not make. `core/recordAccess.ts` has already refused everybody who has neither the
 * right to change the document nor its share link.
 * - Members can change everything in a draft. Once it was sent, they can change its status, assignee, appointment and project. If they edit
 *   the content, the page creates the next version instead (newVersion.ts).
 * - People with the share link can only accept or decline.
 * - Nobody can change a deleted document, or a sent version that was edited since.
 */
export function refuseChange(store: Store, change: Change) {
  const { ctx, old } = change
  refuseFormer(old)
  if (isPost(old.typeId) && old.userId !== ctx.caller?.user) throw forbidden()
  if (store.documents.workspaceOf(old.id) !== ctx.caller?.workspace) return refuseAnswer(store, change)
  refuseStatus(store, change)
  refuseContent(store, change)
  refuseReferences(store, change)
}

/** Tells whether a required signature of the client is missing. Without it, clients can't accept or pay the document. */
export const lacksSignature = ({ signRequired, signClient }: Project) => !!signRequired && !signClient?.scrubId

/** The statuses in which a client can accept or decline an estimate. */
const answerable: unknown[] = [
  ProjectStatus.Sent, ProjectStatus.Viewed, ProjectStatus.Pending, ProjectStatus.Failed, ProjectStatus.Bidded, Declined,
]

/** People with the share link can only accept or decline an estimate. Bids are answered by members of the business that asked for them. */
function refuseAnswer(store: Store, { ctx, old, next }: Change) {
  if (next.status === old.status) return
  const { typeId, status } = answeredBid(store, old)
  if (!isOffer(typeId) || (next.status !== Accepted && next.status !== Declined)) throw forbidden()
  // Somebody else with the link may have answered meanwhile.
  if (!answerable.includes(status)) throw outdated('statusChanged')
  const request = businessRequestOf(store, old)
  // The page where a business answers a bid has no place to sign.
  if (request) store.documents.own(ctx, request)
  else if (next.status === Accepted && lacksSignature(old)) throw new HttpError(400, 'signFirst')
}

function refuseStatus({ db }: Store, { old, next }: Change) {
  // The status of a lead shows how its request was answered, also to the business that sent the request.
  if (old.typeId === ProjectType.Lead && next.status !== old.status) throw forbidden()
  if (isResumed(next.status, old.status)) refuseBilledAnew(db, old)
}

/** The content can be changed until the document is sent. */
function refuseContent({ db }: Store, { ctx, old, next }: Change) {
  const changed = contentFields.filter((field) => differs(old[field], next[field]))
  if (changed.length && isLocked(old)) throw outdated('documentSent')
  // A signature is only stored when somebody signs; here it can only be removed.
  const signed = (['signClient', 'signContractor'] as const).find((field) => changed.includes(field) && next[field]?.scrubId)
  if (signed) throw new HttpError(400, 'invalid', signed)
  if (changed.includes('name') && isNameTaken(db, ctx.caller!.workspace, next, old.id)) throw new HttpError(409, 'nameTaken')
}

const references = { clientId: 'client', propertyId: 'client', parentProjectId: 'project', agendaId: 'agenda' } as const
type Reference = keyof typeof references

/** Returns the id in a reference, or null if the caller may not see that record: the document's share link would open it. */
const seenReference = ({ kinds }: Pick<Store, 'kinds'>, ctx: RequestContext, project: Project, field: Reference) =>
  [...kinds.get(references[field])!(ctx, [project[field]]).keys()].at(0) ?? null

/** Returns the references of a document to other records, without those that the caller may not see. */
export const ownReferences = (core: Pick<Store, 'kinds'>, ctx: RequestContext, project: Project) =>
  Object.fromEntries(Object.keys(references).map((field) => [field, seenReference(core, ctx, project, field as Reference)])) as
    Record<Reference, number | null>

function refuseReferences(store: Store, { ctx, old, next }: Change) {
  const changed = (Object.keys(references) as Reference[]).filter((field) => differs(old[field], next[field]))
  if (changed.some((field) => next[field] && !seenReference(store, ctx, next, field))) throw notFound()
  // Only members who see the project may take a document out of it: others could not put it back.
  const isTakenOut = changed.includes('parentProjectId') && old.parentProjectId
  if (isTakenOut && !seenReference(store, ctx, old, 'parentProjectId')) throw forbidden()
}
