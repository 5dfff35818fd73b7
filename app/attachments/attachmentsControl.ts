import { toValue, type MaybeRefOrGetter } from 'vue'
import { isMedia, isVideo, type Attachment } from '../../model/attachment'
import { showError } from '../core/dialogs/errors'
import { retryUntilDone } from '../core/dialogs/retryUntilDone'
import { underWait } from '../core/dialogs/waits'
import { broadcast, on } from '../core/events'
import { isUnanswered } from '../core/http/response'
import { userState } from '../core/pageState'
import { createOnce, randomKey } from '../core/records/createOnce'
import { holdPage } from '../core/records/leaving'
import { res } from '../core/texts/texts'
import { scrubService } from '../images/scrubService'
import { openAttachment } from './attachmentFile'
import type { Upload } from './upload'
import { uploadService, type UploadResult } from './uploadService'

/** A record with pictures and files. */
export interface AttachmentOwner {
  /** The type of the record in upload addresses: project, expense, form, portfolio... */
  type: string
  /** The record's share id, or its id if it has none. */
  id: number | string
  name?: string | null
  /** For a question of a form: the id of its upload group, once it has uploads. */
  refId?: number | string | null
  /** The record's own list, changed in place. */
  images: Attachment[]
}

/** Registers a running write request, so that the page ignores answers that the server gave before its end. Returns the same request. */
export type AddWrite = <T>(write: Promise<T>) => Promise<T>

interface Options {
  /** Runs before each change. Can copy a frozen document and return the copy as the new owner, or return false to cancel the change. */
  beforeChange?: () => Promise<AttachmentOwner | false | void>
  /** Opens an attachment. By default, pictures open in the drawing editor, films in the viewer, and other files are downloaded. */
  open?: (attachment: Attachment) => void
  /** Called with each request that adds, changes or removes an attachment. */
  addWrite?: AddWrite
  /** Called after something was added. If a question of a form had no upload group yet, `id` is the id of its new group. */
  added?: (id: number) => void
}

type Change = (image: Attachment, owner: AttachmentOwner) => Promise<void>

/**
 * The newest comment that was typed for each attachment, by `imageId`. Until it is saved, the user may have closed the dialog, opened it
 * again and typed another one.
 */
export const typedComments: Record<number, Attachment['comment']> = {}

/** Saves the comments that didn't reach the server, by `imageId`. When the connection is back, their fields may be gone. */
const unsavedComments = userState(() => ({}) as Record<number, () => Promise<void>>)
on('back-online', () => { for (const save of Object.values(unsavedComments)) save().catch(() => {}) }) // The user has seen the error already.

export type AttachmentsControl = ReturnType<typeof attachmentsControl>

/**
 * Adds, changes, opens and deletes the pictures and files of a record. Shows waits and errors itself, and offers to try again:
 * const control = attachmentsControl(() => ({ type: 'expense', id: expense.id, images: expense.images }))
 */
export function attachmentsControl(given: MaybeRefOrGetter<AttachmentOwner>, options: Options = {}) {
  const { beforeChange, addWrite = (write) => write, open, added } = options
  const turnOnce = createOnce()
  const find = ({ images }: AttachmentOwner, { imageId }: Attachment) => images.findIndex((image) => image.imageId === imageId)

  async function ownerToChange() {
    const changed = await beforeChange?.()
    return changed === false ? undefined : Object.assign(toValue(given), changed)
  }

  /** Changes one attachment. If `beforeChange` has copied the document, changes the picture at the same place in the copy. */
  const changeOne = (attachment: Attachment, change: Change, run = attempt) => run(async () => {
    const place = find(toValue(given), attachment)
    const owner = await ownerToChange()
    const image = owner?.images[place]
    if (image) await addWrite(change(image, owner))
  })

  async function attempt(work: () => Promise<void>) {
    try {
      await work()
    } catch (failure) {
      showError(failure, { retry: () => attempt(work) })
    }
  }

  /** Shows a new attachment. If the record was loaded again meanwhile, it has a new list, which may contain the attachment already. */
  function show(attachment: Attachment) {
    const owner = toValue(given)
    if (find(owner, attachment) < 0) owner.images.push(attachment)
  }

  /** Shows stored files. */
  function add(result: UploadResult) {
    const { id: projectId, type, refId } = toValue(given)
    for (const { id: imageId, fileName, ext } of result.uploads ?? [result]) {
      show({ projectId, imageId, fileName, ext, type, refId, comment: '' })
    }
    addWrite(Promise.resolve())
    added?.(result.id)
  }

  const uploadOf = (convert: 0 | 1): Upload => ({
    async url() {
      const owner = await ownerToChange()
      return owner && `upload/${owner.type}?${new URLSearchParams({
        parentId: String(owner.id), convert: String(convert), ...owner.refId ? { refId: String(owner.refId) } : {},
      })}`
    },
    data: { comment: '' },
    done: add,
  })

  const control = {
    get owner() {
      return toValue(given)
    },
    /** For UploadBtn: `files` are stored as they are, `pictures` are converted, and refused when the server can't read them. */
    files: uploadOf(0),
    pictures: uploadOf(1),

    /** Adds photos of the gallery, one after another. After an error, a retry continues with the photo that failed. */
    link(imageIds: readonly number[], linked?: () => void) {
      const waiting = imageIds.map((id) => ({ id, key: randomKey() }))
      return attempt(async () => {
        const owner = await ownerToChange()
        if (!owner) return
        const release = holdPage()
        await underWait(async () => {
          for (let next = waiting[0]; next; next = waiting[0]) {
            // The first photo of a question creates the upload group to which the others belong.
            owner.refId = toValue(given).refId
            add(await uploadService.linkUpload(next.id, owner, next.key))
            waiting.shift()
            linked?.()
          }
        }, { message: res('QV.UPLOADING') }).finally(release)
      })
    },

    /** Adds a blank drawing and opens it. */
    onNew() {
      const requestKey = randomKey()
      return attempt(async () => {
        const owner = await ownerToChange()
        if (!owner) return
        const { id: projectId, refId } = owner
        const type = ['form', 'template'].includes(owner.type) ? `scrub-${owner.type}` : 'scrub'
        const sheet = { projectId, refId: Number(refId) || undefined, type, lines: [] }
        const drawing = await underWait(() => addWrite(scrubService.createScrub(sheet, requestKey)))
        const attachment = { projectId, imageId: drawing.refId, scrubId: drawing.id, type: drawing.type, refId, comment: '' }
        show(attachment)
        added?.(drawing.id)
        control.view(attachment)
      })
    },

    delete: (attachment: Attachment) => changeOne(attachment, async (image, owner) => {
      await underWait(() => uploadService.deleteProjectImage(image.imageId!, owner.id))
      owner.images.splice(find(owner, image), 1)
    }),

    /** Rotates a picture by 90 degrees to the right. */
    turn: (attachment: Attachment) => changeOne(attachment, async (image, { id }) => {
      const { imageId } = image
      await underWait(() => turnOnce((requestKey) => uploadService.uploadTransform(imageId!, { rotation: 90 }, id, requestKey), imageId))
      image.rotation = ((image.rotation ?? 0) + 90) % 360
    }),

    /** Saves the newest of `typedComments`. Rejects on failure, so that the field knows its text is not saved yet. */
    async saveComment({ imageId }: Attachment) {
      // When the connection is back, the page may show another record.
      const { id } = control.owner
      // Without `beforeChange`: for a document that was sent meanwhile, it would ask on any screen whether to edit it.
      unsavedComments[imageId!] = async () => {
        await uploadService.updateUpload(imageId!, { comment: typedComments[imageId!] }, id)
        delete unsavedComments[imageId!]
      }
      try {
        await changeOne({ imageId }, async function save(image, owner) {
          const comment = typedComments[imageId!]
          // Before the request: during it, the user may go on typing.
          image.comment = comment
          await uploadService.updateUpload(image.imageId!, { comment }, owner.id)
          // The request with a newer comment may have arrived before this one.
          if (typedComments[imageId!] !== comment) await save(image, owner)
        }, retryUntilDone)
        delete unsavedComments[imageId!]
      } catch (failure) {
        if (!isUnanswered(failure)) delete unsavedComments[imageId!]
        throw failure
      }
    },

    /** Opens a picture in the drawing editor, or in the viewer if `readOnly`. Films open in the viewer, other files are downloaded. */
    view(attachment: Attachment, readOnly?: boolean) {
      const { id, name, images } = toValue(given)
      if (open) return open(attachment)
      if (!isMedia(attachment)) return control.download(attachment)
      if (readOnly || isVideo(attachment)) return control.preview(attachment)
      const { imageId, scrubId, type } = attachment
      broadcast('show-image-edit', {
        project: { id, name }, imageId: imageId!, scrubId, type,
        save(stored) {
          const image = images[find(toValue(given), attachment)]
          if (stored && image) image.scrubId = stored.id
        },
      })
    },

    preview(attachment: Attachment) {
      const { id, images } = toValue(given)
      const pictures = images.filter(isMedia)
      broadcast('show-picture-viewer', { project: { id }, pictures, visibleIndex: pictures.findIndex(({ imageId }) => imageId === attachment.imageId) })
    },

    download: (attachment: Attachment) => openAttachment(attachment, toValue(given).id),
  }
  return control
}
