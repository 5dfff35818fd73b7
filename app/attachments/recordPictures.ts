import { watch } from 'vue'
import { isMedia, isVideo, type Attachment } from '../../model/attachment'
import { broadcast } from '../core/events'
import { addressParams } from '../core/navigation/addressParams'
import { updateUrl, urlSimplified } from '../core/navigation/navigation'
import { attachmentsControl, type AddWrite } from './attachmentsControl'

interface View {
  record?: { id?: number | string | null, shareId?: string | null, name?: string | null, images?: Attachment[] | null }
  isLoaded: boolean
  isReadOnly: boolean
  addWrite: AddWrite
}

/**
 * The pictures and files on the screen of a record: const pictures = recordPictures(view, 'loan'), then
 * <Attachments :control="pictures" :read-only="view.isReadOnly" />
 * While a picture is open in the drawing editor, the address contains its id. The route needs a place for it: /loan/:loanId/:imageId?
 */
export function recordPictures(view: View, type: string, path = `/${type}`) {
  const images = () => view.record!.images ??= []
  const find = (id: unknown) => images().find(({ imageId }) => imageId === Number(id))

  function draw(imageId: number) {
    const { id, name } = control.owner
    const picture = find(imageId)
    const address = `${path}/${view.record!.id}`
    updateUrl(`${address}/${imageId}`)
    broadcast('show-image-edit', {
      project: { id, name }, imageId, scrubId: picture?.scrubId, type: picture?.type,
      save(stored) { if (stored && picture) picture.scrubId = stored.id },
      // If the user has gone to another screen meanwhile, its address stays.
      closed() { if (urlSimplified().startsWith(`${address}/`)) updateUrl(address) },
    })
  }

  const control = attachmentsControl(() => {
    const { id, shareId, name } = view.record!
    return { type, id: shareId || id!, name, images: images() }
  }, {
    addWrite: view.addWrite,
    open(attachment: Attachment) {
      if (!isMedia(attachment)) control.download(attachment)
      else if (isVideo(attachment) || view.isReadOnly) control.preview(attachment)
      else draw(attachment.imageId!)
    },
  })

  const { imageId } = addressParams()
  if (imageId) {
    watch(() => view.isLoaded, () => {
      const picture = find(imageId)
      if (picture) control.view(picture)
    }, { once: true })
  }
  return control
}
