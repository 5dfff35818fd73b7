import type { Section } from '../user'
import { ProjectType } from './projectType'

/** The section of the user's rights that a document of this type needs; help questions need none. */
export const projectSections = {
  [ProjectType.Estimate]: 'estimates', [ProjectType.Invoice]: 'invoices',
  [ProjectType.WorkJob]: 'jobs', [ProjectType.MaterialList]: 'jobs', [ProjectType.Project]: 'projects', [ProjectType.Form]: 'forms',
  [ProjectType.BidRequest]: 'requests', [ProjectType.HiddenBidRequest]: 'requests',
  [ProjectType.Lead]: 'rfps', [ProjectType.BidResponse]: 'rfps',
} as const satisfies Partial<Record<ProjectType, Section>>

export const sectionOf = (type?: ProjectType | null): Section | undefined =>
  (projectSections as Partial<Record<ProjectType, Section>>)[type ?? ProjectType.Estimate]
