import { h } from 'vue'
import { showDialog } from '../core/dialogs/dialogs'
import type { Events } from '../core/events'
import { res } from '../core/texts/texts'
import PictureViewer from './PictureViewer.vue'

export function showPictureViewer(request: Events['show-picture-viewer']) {
  const content = () => h(PictureViewer, { request, onClose: dialog.closeModal })
  const dialog = showDialog({ title: res('PICTURES.TITLE'), content, whole: true })
}
