import type { ProjectListEntry } from './project'
import { isWork } from './projectType'

type Named = Pick<ProjectListEntry, 'typeId' | 'name' | 'customType' | 'clientName' | 'parentProjectId' | 'parentProjectName'>

/** Returns the names of client and project: Amelie Roy / Kitchen. Returns null when the document has neither. */
export const getClientAndProjectName = ({ clientName, parentProjectName }: Named) =>
  [clientName, parentProjectName].filter(Boolean).join(' / ') || null

export interface ProjectNamePlace {
  /** The project on whose page the name is shown: there, the name leaves out client and project. */
  parentProjectId?: number | string | null
  singleLine?: boolean
  noName: string
}

/** Returns the name of a document for lists; null when there is none. */
export function projectName(model: Named, { parentProjectId, singleLine, noName }: ProjectNamePlace) {
  const { typeId, name, customType, clientName } = model
  const isTask = isWork(typeId)
  if (!isTask || !model.parentProjectId) return clientName || [name, customType].filter(Boolean).join(' - ') || null
  const place = String(model.parentProjectId) === String(parentProjectId) ? null : getClientAndProjectName(model)
  return [place, (singleLine || !place) && (name || noName)].filter(Boolean).join(' / ')
}
