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

/** Which records a screen loads beside the document and its lines. */
export interface LoadFlags {
  client?: boolean
  showroom?: boolean
  eventLog?: boolean
  invoice?: boolean
  bid?: boolean
  agenda?: boolean
  /** Printing waits until all pictures are loaded. */
  waitImages?: boolean
}

/** A document and the records around it, as its screen shows them. */
export interface DocumentRecords {
  project?: Project
  /** The notes that the user saw before editing them. If a colleague has changed them meanwhile, the server keeps both texts. */
  seenNotes?: string[]
  invoice?: InvoiceInfo
  client?: Client
  /** The client's data from the time when the document was sent; before that the same as `client`. */
  frozenClient?: Client
  property?: Client
  showroom?: Showroom
  bid?: BidRequestInfo
  /** The appointment at which the work is to be done. */
  agenda?: AgendaItem
  eventLog?: DocumentEvent[]
  /** For an estimate or bid: whether it already has a job and an invoice. */
  paymentSourceProjects?: PaymentSource[]
}

/** Fields that a save never sends: they have requests of their own, are calculated by the server, or exist in the page only. */
const notSent: (keyof Project)[] = [
  'id', 'shareId', 'items', 'images', 'scene', 'estimatedCost', 'estimatedCostWithTax', 'estimatedCostLow', 'estimatedCostHigh', 'paidAmount',
  'paidOnCreation', 'isShared', 'owned', 'ownedSameTeam', 'isFrozen', 'statusModifiedOn', 'priceDirty', 'isCloningSharedToOwned',
  'paymentSchedule',
]

/** Prepares the server's response. Fields that may be missing there are listed, so that old values in the page are cleared, too. */
export const loadedDocument = (project: Project) => {
  const { shareId, timeZone, tax, items } = project
  return { ...project, shareId, timeZone, tax: tax ?? {}, items: items ?? [], priceDirty: false }
}

/** Names the parts of the tax record that changed, such as "tax.markup", so that a save keeps what others changed in the other parts. */
function changedTax(now: Project['tax'], before: Project['tax']) {
  if (!now || !before) return undefined
  const worth = (tax: Tax, part: keyof Tax) => JSON.stringify(part === 'details' ? tax.details ?? [] : tax[part] ?? null)
  const parts = Object.keys({ ...before, ...now }) as (keyof Tax)[]
  return parts.filter((part) => worth(now, part) !== worth(before, part)).map((part) => `tax.${part}`)
}

export function documentRecords() {
  const once = createOnce()
  const saved = savedRecord<Project>({
    isNew: isNewProject,
    except: notSent,
    parts(field, now, before) {
      if (field === 'design') return changedAnswers(now as Project['design'], before as Project['design'])
      return field === 'tax' ? changedTax(now as Project['tax'], before as Project['tax']) : undefined
    },
    inPlace: { design: followDesign },
    async update(project, modified, how) {
      // The first save of a new document creates it.
      if (isNewProject(project)) return once((requestKey) => projectService.createProject({ ...project, id: undefined }, { requestKey }))
      const seenNotes = modified.includes('description') ? records.seenNotes : undefined
      // Lines and pictures are left out: they have requests of their own, whose responses may be newer.
      const { items, images, ...answer } = await projectService.updateProject({ ...project, seenNotes }, modified, how) ?? {}
      return answer
    },
  })
  const records: DocumentRecords = reactive({ project: saved.record as unknown as Project | undefined })
  return { records, saved }
}
export type SavedDocument = ReturnType<typeof documentRecords>
