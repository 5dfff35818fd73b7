import { ProjectStatus } from '../../model/documents/projectStatus'
import { ProjectType } from '../../model/documents/projectType'
import type { Signature } from '../../model/documents/signature'
import type { DocumentEditing } from './documentEditing'
import type { SavedDocument } from './documentRecords'

/** What the signatures need from a document. */
export function documentSigning({ records, saved }: SavedDocument, editing: DocumentEditing, updateEventLog: () => unknown) {
  return {
    /** Freezes the document before the client signs it. A draft gets the status "sent". */
    async freeze() {
      const project = records.project!
      await editing.beforeChanging(() => import('./sendingService').then(({ sendingService }) => sendingService.freeze(project)))
      saved.take({ isFrozen: true })
      if (project.typeId === ProjectType.BidResponse) project.status = ProjectStatus.Bidded
      else if (project.status === ProjectStatus.Draft) project.status = ProjectStatus.Sent
      await saved.save(['status'])
      updateEventLog()
    },
    /** Shows a new signature. The server has stored it already, so it isn't saved with the document. */
    takeSignature: (signature: Signature) => saved.take({ [signature.type === 'scrub-client' ? 'signClient' : 'signContractor']: signature }),
  }
}
