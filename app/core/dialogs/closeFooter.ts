import { h, type FunctionalComponent } from 'vue'
import { useDialog } from './dialogs'
import { res, type TextKey } from '../texts/texts'

/** For a dialog that only needs to be closed: showDialog({ title, content, footer: closeFooter() }) */
export const closeFooter = (label: TextKey = 'QV.CLOSE'): FunctionalComponent => () => {
  const { close } = useDialog()
  return h('button', { type: 'button', class: 'bd-btn-important', onClick: close }, res(label))
}
