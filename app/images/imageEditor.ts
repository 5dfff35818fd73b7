import { showDialog } from '../core/dialogs/dialogs'
import { confirm } from '../core/dialogs/messages'
import { underWait } from '../core/dialogs/waits'
import type { Events } from '../core/events'
import { getMessageFromRes } from '../core/http/serverErrorText'
import { res } from '../core/texts/texts'
import type { ScrubControl } from './drawingTools'
import ImageEdit from './ImageEdit.vue'

/** Opens a picture in the drawing editor. Going back saves the drawing. */
export function showImageEdit({ project, imageId, scrubId, type, save, closed }: Events['show-image-edit']) {
  const control: ScrubControl = {}

  async function leave() {
    try {
      const saving = control.save?.()
      const stored = saving && await underWait(() => saving)
      dialog.closeModal()
      save?.(stored)
    } catch (failure) {
      confirm({
        caption: res('ERROR.CAPTION'), msg: getMessageFromRes(failure),
        yesText: 'BD.RETRY', yes: leave, yes2Text: 'BD.LEAVE', yes2: dialog.closeModal, noText: 'BD.STAY',
      })
    }
  }

  const props = { name: project?.name ?? '', projectId: project?.shareId || project?.id, imageId, scrubId, type, control, onSave: leave }
  const dialog = showDialog(ImageEdit, { title: res('DRAW.TITLE'), props, whole: true, onClosed: closed })
  dialog.canClose = () => {
    leave()
    return false
  }
}
