import { h, reactive } from 'vue'
import { showDialog } from '../core/dialogs/dialogs'
import { showError } from '../core/dialogs/errors'
import { underWait } from '../core/dialogs/waits'
import { res } from '../core/texts/texts'
import PhotosGallery from './PhotosGallery.vue'
import type { Upload } from './upload'
import { uploadService } from './uploadService'

/** Where chosen photos go. */
export type PhotoUse =
  /** Up to `max` are linked to a record, one after another; `linked` tells each. */
  { max: number, link: (imageIds: readonly number[], linked: () => void) => unknown } |
  /** The first one that is pressed goes where `upload` says, or a new one, or several new ones. */
  { upload: Upload, multiple?: boolean }

/** Opens the photos of the business, to choose some or add new ones. */
export const showPhotoGallery = (use: PhotoUse) => ('upload' in use ? chooseOne(use) : chooseSeveral(use))

function chooseSeveral({ max, link }: Extract<PhotoUse, { max: number }>) {
  const model = reactive({ selected: [] as readonly number[] })
  const add = () => link(model.selected, dialog.closeModal)
  const dialog = showDialog({
    title: res('BD.GALLERY'), model, scrollFit: true, extraClasses: 'photo-gallery',
    content: () => h(PhotosGallery, { max, onPick: (_, selected) => { model.selected = selected } }),
    footer: () => (model.selected.length
      ? h('button', { type: 'button', class: 'bd-btn-important', onClick: add }, `${res('QV.ADD')} (${model.selected.length})`)
      : h('button', { type: 'button', class: 'bd-btn-link', onClick: () => dialog.close() }, res('QV.CANCEL'))),
  })
}

function chooseOne({ upload, multiple }: Extract<PhotoUse, { upload: Upload }>) {
  const done: Upload['done'] = (result) => {
    dialog.closeModal()
    upload.done(result)
  }

  /** An upload that exists already goes to the same record as a new one would. */
  async function take(imageId: number, key: string = crypto.randomUUID()) {
    try {
      const [path, query] = (await upload.url())?.split('?') ?? []
      if (!path) return
      const { parentId, refId } = Object.fromEntries(new URLSearchParams(query))
      const target = { type: path.replace('upload/', ''), id: parentId ?? refId, refId: parentId && refId }
      done(await underWait(() => uploadService.linkUpload(imageId, target, key), { message: res('QV.UPLOADING') }))
    } catch (failure) {
      showError(failure, { retry: () => take(imageId, key) })
    }
  }

  const dialog = showDialog({
    title: res('BD.GALLERY'), scrollFit: true, extraClasses: 'photo-gallery',
    content: () => h(PhotosGallery, { upload: { ...upload, done }, multiple, onPick: ({ imageId }) => { take(imageId!) } }),
    footer: () => h('button', { type: 'button', class: 'bd-btn-link', onClick: () => dialog.close() }, res('QV.CANCEL')),
  })
}
