import type { DocumentTemplate } from '../../model/documents/documentTemplate'
import type { Project } from '../../model/documents/project'
import { ProjectStatus } from '../../model/documents/projectStatus'
import { ProjectType } from '../../model/documents/projectType'
import { analyticsService } from '../core/device/analytics'
import { askLazyDialog } from '../core/dialogs/lazyDialog'
import { alert, confirm } from '../core/dialogs/messages'
import { broadcast } from '../core/events'
import { shell } from '../core/navigation/shell'
import { question } from '../core/questions'
import { res } from '../core/texts/texts'
import { getUserProfile } from '../core/user/profile'
import type { DocumentEditing } from './documentEditing'
import type { SavedDocument } from './documentRecords'
import type { DocumentSending } from './documentSending'

declare module '../core/events' {
  interface Events {
    /** Lets the user choose and write the contract of a document; answers whether it changed. */
    'show-contract': { project: Project, answer: (changed?: boolean) => void }
    'show-template-selector': { template?: DocumentTemplate | null, typeId?: ProjectType | null, answer: (template?: DocumentTemplate) => void }
    /** `pays`: the signature is needed for a payment. */
    'sign-client': { callback?: () => void, pays?: boolean } | undefined
    'sign-contractor': { callback?: () => void } | undefined
  }
}

interface SignatureCheck { newStatus?: ProjectStatus | null, isPayment?: boolean }

/** Edits notes, contract, signatures and style of a document. */
export function documentTexts(
  { records, saved }: SavedDocument, editing: DocumentEditing, { whenRead, whenSeen }: Pick<DocumentSending, 'whenRead' | 'whenSeen'>,
) {
  const allowEditContracts = () => editing.isEditable() && !shell.preview && getUserProfile().allowEditContracts !== false

  /** Resolves to true when no signature is missing. Otherwise a client must sign first, and the business may ignore it. */
  async function confirmSignatureIfMissing(project: Project, check: SignatureCheck = { newStatus: project.status }) {
    const asksClient = check.isPayment || check.newStatus === ProjectStatus.Accepted
    const isNeeded = !!project.signRequired && asksClient && !project.signClient?.scrubId
    if (isNeeded && (!project.ownedSameTeam || shell.preview)) {
      await alert({ caption: res('QV.WARNING'), msg: res(check.isPayment ? 'SIGN.REQUIRED' : 'ESTIMATE.SIGNREQUIRED') })
      return new Promise<boolean>((signed) => broadcast('sign-client', { callback: () => signed(true), pays: check.isPayment }))
    }
    // Clients and read-only users can't sign for the business, so they aren't asked about its signature.
    if (shell.preview || editing.isReadOnly() || project.isFrozen) return true
    if (!project.signRequired || (project.signContractor?.scrubId && !isNeeded)) return true
    const missing = project.signContractor?.scrubId ? 'SIGN.CONFIRMSIGNMISS' : 'SIGN.OWNMISSING'
    return confirm({ caption: res('QV.CONFIRM'), msg: res(missing), yesText: 'BD.IGNORE', noText: 'QV.CANCEL' })
  }

  async function editDescription() {
    const project = records.project!
    if (!editing.isEditable() || shell.preview) return
    analyticsService.sendEvent('show-notes')
    const isJob = project.typeId === ProjectType.WorkJob
    const known = project.description ?? ''
    // After a save without a response, the server may have either text: the one sent or the one before.
    const seenNotes = [...saved.isChanged() ? records.seenNotes ?? [] : [], known]
    const description = await askLazyDialog<string>(() => import('./ProjectNotes.vue'), {
      title: res(isJob ? 'JOB.DESCRIPTION' : 'DOC.NOTES'), wide: true, scrollFit: true,
      props: { known, placeholder: res(isJob ? 'JOB.DESCRIPTIONINPUT' : 'DOC.NOTESINPUT') },
    })
    if (description === undefined) return
    records.seenNotes = seenNotes
    project.description = description
    await editing.projectChanged()
  }

  return {
    allowEditContracts, confirmSignatureIfMissing, editDescription,
    async enableContract() {
      if (!allowEditContracts() || records.project!.enableContract) return
      // The user edits the text as it is stored: the save replaces all of it.
      await whenRead(async () => {
        if (await question('show-contract', { project: records.project! })) await editing.projectChanged()
      })
    },
    enableSignature() {
      const project = records.project!
      if (!editing.isEditable() || project.signRequired) return
      project.signRequired = true
      return editing.projectChanged()
    },
    getHeaderTitle(typeId: ProjectType) {
      const titles: { [type in ProjectType]?: string } = { [ProjectType.Estimate]: res('ESTIMATE.PRINTTITLE'), [ProjectType.Invoice]: res('INVOICE.PRINTTITLE') }
      return records.project?.customType || titles[typeId] || null
    },
    async permalink() {
      if (!await confirmSignatureIfMissing(records.project!)) return
      await whenSeen(() => broadcast('show-share', { project: records.project!, showPermalink: true }))
    },
    async showTemplateSelector() {
      const project = records.project!
      if (!project.ownedSameTeam || !editing.isEditable()) return
      const template = await question('show-template-selector', { template: project.template, typeId: project.typeId })
      if (!template) return
      project.template = template
      await editing.projectChanged()
      // Loads the document again: the server makes its style sheet from code and colours.
      broadcast('refresh')
    },
  }
}
