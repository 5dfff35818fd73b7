import { showDialog } from '../core/dialogs/dialogs'
import { showError } from '../core/dialogs/errors'
import { underWait } from '../core/dialogs/waits'
import { randomKey } from '../core/records/createOnce'
import { res } from '../core/texts/texts'
import PhotosDialog from './PhotosDialog.vue'
import type { Upload } from './upload'
import { uploadService } from './uploadService'

/** What happens with the photos that the user chooses. */
export type PhotoUse =
  /** The user selects several photos. `link` adds them to a record and calls `linked` after each one. */
  { link: (imageIds: readonly number[], linked: () => void) => unknown } |
  /** The user chooses one photo of the gallery or uploads a new one, several with `multiple`. `upload` tells where they go. */
  { upload: Upload, multiple?: boolean }

/** Opens the photos of the business, to choose some or add new ones. */
export const showPhotoGallery = (use: PhotoUse) => ('upload' in use ? chooseOne(use) : chooseSeveral(use))

const shape = () => ({ title: res('BD.GALLERY'), scrollFit: true, extraClasses: 'photo-gallery' })

function chooseSeveral({ link }: Exclude<PhotoUse, { upload: Upload }>) {
  const onAdd = (imageIds: readonly number[]) => link(imageIds, dialog.closeModal)
  const dialog = showDialog(PhotosDialog, { ...shape(), props: { max: Infinity, onAdd } })
}

function chooseOne({ upload, multiple }: Extract<PhotoUse, { upload: Upload }>) {
  const done: Upload['done'] = (result) => {
    dialog.closeModal()
    upload.done(result)
  }

  /** Adds a photo of the gallery to the record where `upload` would add a new photo. */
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
