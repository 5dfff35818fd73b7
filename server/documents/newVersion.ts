import type { Project } from '../../model/documents/project'
import { goesOnWhenSent } from '../../model/documents/frozen'
import { ProjectStatus } from '../../model/documents/projectStatus'
import { ProjectType } from '../../model/documents/projectType'
import { differs } from '../../model/objects'
import { sql } from '../core/database'
import type { Server } from '../core/server'
import { refuseMoved } from '../core/resource'
import type { MemberContext } from '../core/route'
import { DocumentEvent, noteEvent } from '../history/eventLog'
import { withUploads } from '../templates/design'
import { releaseWork } from './billingUpdates'
import { refuseBilledAnew } from './billedWork'
import { isLocked, outdated, ownReferences } from './changeRules'
import { notesOfBoth, type StoredDocument } from './documentStore'
import { hidesPrices, storedPrices, withStoredPrices } from './hiddenPrices'
import { addLines, contentOf, uploadTypes } from './newDocument'

const editEvents: Partial<Record<ProjectType, DocumentEvent>> = {
  [ProjectType.Invoice]: DocumentEvent.InvoiceEdited, [ProjectType.WorkJob]: DocumentEvent.JobEdited,
}

/**
 * Edits a sent document. The sent state moves to a new document, which gets the share link. The edited content replaces that of the
 * original document, so payments, jobs and appointments stay with it.
 */
export function newVersion(server: Server, ctx: MemberContext, old: StoredDocument, sent: Project) {
  const { db, documents, uploads } = server
  documents.current(ctx, old.id)
  // Another tab has already made a new version, whose changes are kept.
  if (!isLocked(old)) return old.id
  // The caller saw an earlier version. Its lines and prices would replace those that were sent since.
  if (sent.shareId && sent.shareId !== old.shareId) throw outdated('documentSent')
  const status = goesOnWhenSent(old) ? sent.status ?? ProjectStatus.InProgress : ProjectStatus.Draft
  refuseMoved(ctx, { status }, old)
  if (old.status === ProjectStatus.Canceled) refuseBilledAnew(db, old)

  const { caller } = ctx
  const owner = { workspace: caller.workspace, user: old.userId }
  const sentCopy = documents.add(owner, { ...old, status: ProjectStatus.Canceled, replacedBy: old.id })
  db.run(sql`update project set share = null where id = ${old.id}`)
  db.run(sql`update project set share = ${old.shareId} where id = ${sentCopy.id}`)
  const ids = uploads.copy(uploadTypes, old.id, { ...owner, id: sentCopy.id })
  const copied = (signature: Project['signClient']) =>
    signature && { ...signature, imageId: ids.get(Number(signature.imageId)), scrubId: ids.get(Number(signature.scrubId)) }
  documents.put(sentCopy.id, {
    design: withUploads(sentCopy.design, ids), signClient: copied(old.signClient), signContractor: copied(old.signContractor),
  })

  const stored = documents.lines.of(old.id)
  if (sent.items) {
    const items = hidesPrices(ctx, old) ? withStoredPrices(sent.items, stored) : sent.items
    documents.lines.move(old.id, sentCopy.id)
    // The lines are added before the status changes: when a canceled invoice is reopened, callbacks read what its lines bill.
    const entries = new Map(stored.map((line) => [String(line.id), line.entries]))
    addLines(server, ctx, old.id, items?.map((line) => ({ ...line, entries: entries.get(String(line.id)) })))
  } else {
    // The lines of the next version keep their ids, so that pages which were loaded before can still change them.
    documents.lines.copy(old.id, sentCopy.id)
  }
  documents.lines.updateTotal(sentCopy.id, sentCopy)
  // Unchanged references stay, also to a project or an appointment that the caller may not see.
  const references = Object.entries(ownReferences(server, ctx, sent))
    .filter(([field]) => field in sent && differs(sent[field as keyof Project], old[field as keyof Project]))
  const changed = documents.put(old.id, {
    ...contentOf(sent), ...notesOfBoth(ctx, old, sent), ...hidesPrices(ctx, old) && storedPrices(old),
    ...Object.fromEntries(references),
    name: old.name, signContractor: old.signContractor, signClient: null,
    status, isFrozen: false,
  })
  documents.lines.updateTotal(old.id, changed)
  // What the removed lines billed can be invoiced again.
  releaseWork(server, old.id, stored)
  noteEvent(db, old.id, editEvents[old.typeId ?? ProjectType.Estimate] ?? DocumentEvent.EstimateEdited, sentCopy.id)
  return old.id
}
