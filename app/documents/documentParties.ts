import type { Project, ProjectListEntry } from '../../model/documents/project'
import { isWork, ProjectType } from '../../model/documents/projectType'
import { broadcast } from '../core/events'
import { question } from '../core/questions'
import { res } from '../core/texts/texts'
import type { DocumentEditing } from './documentEditing'
import type { SavedDocument } from './documentRecords'

export interface ProjectPickerOptions {
  typeIds?: ProjectType[]
  /** The choice until now. */
  project?: { id?: Project['id'] }
  /** The document that a new project or job is made for; it becomes a part of it. */
  parentProject?: Project
  showClear?: boolean
  showCreateProject?: boolean
  showCreateJob?: boolean
  /** Stores the appointment that a new job is for, and answers its id; nothing when that was refused. */
  agendaId?: () => Promise<number | undefined>
}
/** `created`: the project or job was made there. */
export interface ProjectChoice { project: Partial<Pick<Project, 'id' | 'name' | 'clientId' | 'propertyId'>> & Pick<ProjectListEntry, 'clientName'>, created?: boolean }

declare module '../core/events' {
  interface Events {
    /** An empty record for "none". */
    'select-project': ProjectPickerOptions & { answer: (choice?: ProjectChoice) => void }
  }
}

/** Whom a document is for, and the project that it belongs to. */
export function documentParties({ records }: SavedDocument, editing: DocumentEditing) {
  /** The document has a client or property that could not be loaded, which is not the same as having none. */
  function isClientMissing() {
    const { clientId, propertyId } = records.project ?? {}
    return (!!clientId && !records.client) || (!!propertyId && !records.property)
  }

  async function showclientSelector() {
    if (isClientMissing()) return broadcast('refresh')
    const choice = await question('select-client', {
      client: records.client, property: records.property, includePropertySelection: true, showHistory: true, showClientTabs: true,
      invoicesWork: records.project?.typeId === ProjectType.Invoice,
    })
    if (!choice) return
    const client = choice.client.id ? choice.client : undefined
    const property = choice.property?.id ? choice.property : undefined
    await editing.enableEdition((project) => {
      Object.assign(records, { client, frozenClient: client, property })
      Object.assign(project, { clientId: client?.id ?? null, propertyId: property?.id ?? null })
      return editing.projectChanged()
    })
  }

  return {
    showclientSelector, isClientMissing,
    jumpToClient() {
      const isOpen = !isWork(records.project?.typeId) || records.project?.owned
      if (isOpen && editing.isEditable() && !editing.isClientReadOnly()) showclientSelector()
    },
    getParentProjectName: () => (records.project?.parentProjectId ? records.project.parentProjectName || res('NO.NAMES') : null),
  }
}
