import { askDialog } from '../core/dialogs/dialogs'
import type { Events } from '../core/events'
import { res } from '../core/texts/texts'
import PictureViewer from './PictureViewer.vue'

export function showPictureViewer(request: Events['show-picture-viewer']) {
  askDialog(PictureViewer, { title: res('PICTURES.TITLE'), whole: true, props: { request } })
}
