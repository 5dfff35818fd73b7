import type { BusinessSettings } from '../model/business'
import type { Project } from '../model/documents/project'
import { ProjectStatus } from '../model/documents/projectStatus'
import { withoutMarkup } from './withoutMarkup'
import { sql } from './core/database'
import type { House } from './core/house'
import { notFound } from './core/refusal'
import type { Ask } from './core/route'
import { userName } from './user'

/** A document as the caller may see it. Its lines, up to thousands, come along unless they are not asked for. */
export function readDocument(house: House, ask: Ask, id: unknown, { withItems = true } = {}): Project & { id: number } {
  const { db, documents, uploads } = house
  const { replacedBy: _, dueDays: __, dueOn: ___, formerStatus: ____, ...seen } = documents.read(ask, id as string)
  const isOwn = documents.isOwn(ask, seen.id)
  if (!isOwn && seen.status === ProjectStatus.Deleted) throw notFound()
  const business = businessOf()
  const answer = {
    ...seen,
    isShared: !!seen.shareId, owned: isOwn && seen.userId === ask.caller?.user, ownedSameTeam: isOwn,
    ...documents.lines.total(seen.id), images: uploads.images('project', seen.id),
    parentProjectName: documents.get(seen.parentProjectId)?.name,
    showroomId: business && documents.workspaceOf(seen.id), owner: userName(db, seen.userId),
    stripeAllowed: !!(business?.stripePaymentAllowed && business.stripeUserId),
    paypalAllowed: !!(business?.payPalPaymentAllowed && business.merchantEmail),
    ...withItems && { items: documents.sortedLines(seen) },
  }
  return isOwn ? answer : withoutMarkup(answer)

  function businessOf() {
    const row = db.get<{ business: string | null }>(sql`
      select business from workspace join project on project.workspace = workspace.id where project.id = ${seen.id}`)
    return row?.business ? JSON.parse(row.business) as BusinessSettings : undefined
  }
}
