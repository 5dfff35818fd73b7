import { ProjectStatus } from '../../model/documents/projectStatus'
import { ProjectType } from '../../model/documents/projectType'
import type { Signature } from '../../model/documents/signature'
import type { DocumentEditing } from './documentEditing'
import type { SavedDocument } from './documentRecords'
import { sendingService } from './sendingService'

/** What signatures ask of a document. */
export function documentSigning({ records, saved }: SavedDocument, editing: DocumentEditing, updateEventLog: () => unknown) {
  return {
    /** What the client signs changes no more. A draft counts as sent from then on. */
    async freeze() {
      const project = records.project!
      await editing.beforeChanging(() => sendingService.freeze(project))
      saved.take({ isFrozen: true })
      if (project.typeId === ProjectType.BidResponse) project.status = ProjectStatus.Bidded
      else if (project.status === ProjectStatus.Draft) project.status = ProjectStatus.Sent
      await saved.save(['status'])
      updateEventLog()
    },
    /** A signature is stored by itself, and not saved with the document. */
    takeSignature: (signature: Signature) => saved.take({ [signature.type === 'scrub-client' ? 'signClient' : 'signContractor']: signature }),
  }
}
