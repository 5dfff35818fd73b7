import { h } from 'vue'
import type { Signature } from '../../model/documents/signature'
import { showDialog, type DialogHandle } from '../core/dialogs/dialogs'
import { confirm } from '../core/dialogs/messages'
import { res } from '../core/texts/texts'
import type { ScrubControl } from '../images/drawingTools'
import SignCaptureView from './SignCaptureView.vue'

export const signCaptureViewer = {
  /** Opens the pad. `onSave` stores the signature by `control.save()` and closes the dialog; it also comes for an untouched pad. */
  show(signature: Signature, name: string, control: ScrubControl, onSave: (dialog: DialogHandle) => void) {
    let isModified = false
    const save = () => onSave(dialog)
    const leave = () => {
      if (!isModified) return save()
      confirm({ caption: res('QV.CONFIRM'), msg: res('SIGN.CONFIRMBACK'), yesText: 'BD.IGNORE', yes: dialog.closeModal, noText: 'QV.SAVE', no: save })
    }
    const content = () => h(SignCaptureView, { signature, name, control, onSave: save, onChange() { isModified = true } })
    const dialog: DialogHandle = showDialog({
      title: res('BD'), content, medium: true, noScroll: true, extraClasses: 'sign-capture-dlg', onClose: () => void leave(),
    })
    return dialog
  },
}
