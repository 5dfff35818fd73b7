import type { Contract } from '../../model/documents/contract'
import type { Project } from '../../model/documents/project'
import { analyticsService } from '../core/device/analytics'
import { showDialog } from '../core/dialogs/dialogs'
import { quitPageConfirm } from '../core/dialogs/messages'
import { res } from '../core/texts/texts'
import { contractEditor } from './contractEditor'
import EditContract from './EditContract.vue'

/** Opens the contract of a document, or one of the business. Answers whether it changed; a document then has its new text, unsaved. */
export const showContract = (request: { contract?: Contract, project?: Project } = {}) => new Promise<boolean>((answer) => {
  if (request.project?.isFrozen) return answer(false)
  analyticsService.sendEvent('show-contract')
  const editor = contractEditor(request, () => {
    answer(true)
    dialog.closeModal()
  })
  const dialog = showDialog({
    title: res('CONTRACT.CONTRACT'), model: editor, content: EditContract, wide: true, noScroll: true, scrollOff: true,
    onClose() {
      if (!editor.isModified()) return true
      quitPageConfirm().then((isSure) => isSure && dialog.closeModal())
    },
    onClosed: () => answer(false),
  })
})
