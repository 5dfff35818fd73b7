import type { Project, ProjectListEntry } from '../../model/documents/project'
import { isWork, ProjectType } from '../../model/documents/projectType'
import { broadcast } from '../core/events'
import { question } from '../core/questions'
import { res } from '../core/texts/texts'
import type { DocumentEditing } from './documentEditing'
import type { SavedDocument } from './documentRecords'

export interface ProjectPickerOptions {
  typeIds?: ProjectType[]
  /** The project that is chosen so far. */
  project?: { id?: Project['id'] }
  /** The document that becomes part of a project or job which the user creates here. */
  parentProject?: Project
  showClear?: boolean
  showCreateProject?: boolean
  showCreateJob?: boolean
  /** Saves the appointment for which a new job is created, and resolves to its id; to undefined when that failed. */
  agendaId?: () => Promise<number | undefined>
}
/** `created`: the user has just created this project or job in the dialog. */
export interface ProjectChoice { project: Partial<Pick<Project, 'id' | 'name' | 'clientId' | 'propertyId'>> & Pick<ProjectListEntry, 'clientName'>, created?: boolean }

declare module '../core/events' {
  interface Events {
    /** Lets the user choose a project or job. Answers an empty record when the user clears the choice. */
    'select-project': ProjectPickerOptions & { answer: (choice?: ProjectChoice) => void }
  }
}

/** Client, property and parent project of a document. */
export function documentParties({ records }: SavedDocument, editing: DocumentEditing) {
  /** Returns whether the document has a client or property that could not be loaded, which is not the same as having none. */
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
