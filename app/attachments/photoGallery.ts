import { showDialog } from '../core/dialogs/dialogs'
import { showError } from '../core/dialogs/errors'
import { underWait } from '../core/dialogs/waits'
import { randomKey } from '../core/records/createOnce'
import { res } from '../core/texts/texts'
import PhotosDialog from './PhotosDialog.vue'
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

const shape = () => ({ title: res('BD.GALLERY'), scrollFit: true, extraClasses: 'photo-gallery' })

function chooseSeveral({ max, link }: Extract<PhotoUse, { max: number }>) {
  const onAdd = (imageIds: readonly number[]) => link(imageIds, dialog.closeModal)
  const dialog = showDialog(PhotosDialog, { ...shape(), props: { max, onAdd } })
}

function chooseOne({ upload, multiple }: Extract<PhotoUse, { upload: Upload }>) {
  const done: Upload['done'] = (result) => {
    dialog.closeModal()
    upload.done(result)
  }

  /** An upload that exists already goes to the same record as a new one would. */
  async function take(imageId: number, key = randomKey()) {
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

  const dialog = showDialog(PhotosDialog, { ...shape(), props: { upload: { ...upload, done }, multiple, onTake: take } })
}
