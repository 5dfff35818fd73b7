import { reactive } from 'vue'
import type { AgendaItem } from '../../model/agenda'
import type { Showroom } from '../../model/business'
import type { Client } from '../../model/client'
import type { BidRequestInfo } from '../../model/documents/bidRequest'
import type { InvoiceInfo } from '../../model/documents/invoiceInfo'
import type { Project } from '../../model/documents/project'
import { isNewProject } from '../../model/documents/projectId'
import type { Tax } from '../../model/documents/tax'
import { createOnce } from '../core/records/createOnce'
import { savedRecord } from '../core/records/savedRecord'
import { changedAnswers, followDesign } from './designAnswers'
import { projectService, type DocumentEvent, type PaymentSource } from './projectService'

/** What a screen loads beside the document and its lines. */
export interface LoadFlags {
  client?: boolean
  showroom?: boolean
  eventLog?: boolean
  invoice?: boolean
  bid?: boolean
  agenda?: boolean
  /** A printed page waits for its pictures. */
  waitImages?: boolean
}

/** A document with what belongs to it, as its screen shows them. */
export interface DocumentRecords {
  project?: Project
  /** The notes as their writer has read them: what a colleague has written since stays beside theirs. */
  seenNotes?: string[]
  invoice?: InvoiceInfo
  client?: Client
  /** The client as the document was sent; the same as `client` before that. */
  frozenClient?: Client
  property?: Client
  showroom?: Showroom
  bid?: BidRequestInfo
  /** When its work is to be done. */
  agenda?: AgendaItem
  eventLog?: DocumentEvent[]
  /** The estimate and its newest invoice: a payment belongs to one of them. */
  paymentSourceProjects?: PaymentSource[]
}

/** Never sent with the document: they have requests of their own, are worked out by the server, or live in the page alone. */
const notSent: (keyof Project)[] = [
  'id', 'shareId', 'items', 'images', 'scene', 'estimatedCost', 'estimatedCostWithTax', 'estimatedCostLow', 'estimatedCostHigh', 'paidAmount',
  'paidOnCreation', 'isShared', 'owned', 'ownedSameTeam', 'isFrozen', 'statusModifiedOn', 'priceDirty', 'isCloningSharedToOwned',
  'paymentSchedule',
]

/** A document as the server answers it. Fields that are missing there are named, so that they are emptied here, too. */
export const loadedDocument = (project: Project) => {
  const { shareId, timeZone, tax, items } = project
  return { ...project, shareId, timeZone, tax: tax ?? {}, items: items ?? [], priceDirty: false }
}

/** Markup, discount, taxes and payment by card each go by themselves: somebody else may change the next one. */
function changedTax(now: Project['tax'], before: Project['tax']) {
  if (!now || !before) return undefined
  const worth = (tax: Tax, part: keyof Tax) => JSON.stringify(part === 'details' ? tax.details ?? [] : tax[part] ?? null)
  const parts = Object.keys({ ...before, ...now }) as (keyof Tax)[]
  return parts.filter((part) => worth(now, part) !== worth(before, part)).map((part) => `tax.${part}`)
}

export function documentRecords() {
  const once = createOnce()
  const saved = savedRecord<Project>({
    except: notSent,
    parts(field, now, before) {
      if (field === 'design') return changedAnswers(now as Project['design'], before as Project['design'])
      return field === 'tax' ? changedTax(now as Project['tax'], before as Project['tax']) : undefined
    },
    inPlace: { design: followDesign },
    async update(project, modified, how) {
      // A new document comes into being with its first write.
      if (isNewProject(project)) return once((requestKey) => projectService.createProject({ ...project, id: undefined }, { requestKey }))
      // Lines and pictures have newer answers of their own.
      const seenNotes = modified.includes('description') ? records.seenNotes : undefined
      const { items, images, ...answer } = await projectService.updateProject({ ...project, seenNotes }, modified, how) ?? {}
      return answer
    },
  })
  const records: DocumentRecords = reactive({ project: saved.record as unknown as Project | undefined })
  return { records, saved }
}
export type SavedDocument = ReturnType<typeof documentRecords>
