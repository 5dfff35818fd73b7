import { toValue, type MaybeRefOrGetter } from 'vue'
import { isMedia, isVideo, type Attachment } from '../../model/attachment'
import { showError } from '../core/dialogs/errors'
import { confirmDelete, deleteQuestion } from '../core/dialogs/messages'
import { underWait } from '../core/dialogs/waits'
import { broadcast } from '../core/events'
import { randomKey } from '../core/records/createOnce'
import { res } from '../core/texts/texts'
import { turns } from '../images/pictureAddress'
import { scrubService } from '../images/scrubService'
import { openAttachment } from './attachmentFile'
import type { Upload } from './upload'
import { uploadService, type UploadResult } from './uploadService'

/** A record with pictures and files. */
export interface AttachmentOwner {
  /** Its upload type: project, expense, form, portfolio... */
  type: string
  /** Its share id when it has one. */
  id: number | string
  name?: string | null
  /** The group of a form's question, once it has uploads. */
  refId?: number | string | null
  /** The record's own list, changed in place. */
  images: Attachment[]
}

interface Options {
  /** Runs before each change: may copy a frozen document and answer the new owner, or false to leave everything as it is. */
  beforeChange?: () => Promise<AttachmentOwner | false | void>
  /** Opens a picture or film in place of the drawing editor. */
  open?: (attachment: Attachment) => void
  /** Something was added; in a form its id names the group when there was none. */
  added?: (id: number) => void
}

type Change = (image: Attachment, owner: AttachmentOwner) => unknown

export type AttachmentsControl = ReturnType<typeof attachmentsControl>

/**
 * What can be done with the pictures and files of a record. Waits and failures are shown here, and what failed can be tried again:
 * const control = attachmentsControl(() => ({ type: 'expense', id: expense.id, images: expense.images }))
 */
export function attachmentsControl(given: MaybeRefOrGetter<AttachmentOwner>, { beforeChange, open, added }: Options = {}) {
  const find = ({ images }: AttachmentOwner, { imageId }: Attachment) => images.findIndex((image) => image.imageId === imageId)

  async function ownerToChange() {
    const changed = await beforeChange?.()
    return changed === false ? undefined : Object.assign(toValue(given), changed)
  }

  /** Changes one attachment. A copied document has copies of the pictures, in the same order. */
  const changeOne = (attachment: Attachment, change: Change, run = attempt) => run(async () => {
    const place = find(toValue(given), attachment)
    const owner = await ownerToChange()
    const image = owner?.images[place]
    if (image) await change(image, owner)
  })

  async function attempt(work: () => Promise<void>) {
    try {
      await work()
    } catch (failure) {
      showError(failure, { retry: () => attempt(work) })
    }
  }

  /** Ends when it is done, and fails when the user doesn't try again. */
  const insist = (work: () => Promise<void>): Promise<void> => work().catch((failure) => new Promise((done, giveUp) => {
    showError(failure, { retry: () => done(insist(work)), giveUp: () => giveUp(failure) })
  }))

  function add({ id: projectId, type, refId, images }: AttachmentOwner, result: UploadResult) {
    for (const { id: imageId, fileName, ext } of result.uploads ?? [result]) {
      images.push({ projectId, imageId, fileName, ext, type, refId, comment: '' })
    }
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
    done: (result) => add(toValue(given), result),
  })

  const control = {
    get owner() {
      return toValue(given)
    },
    /** For UploadBtn: files as they are, and pictures, which the server refuses when they can't be read. */
    files: uploadOf(0),
    pictures: uploadOf(1),

    /** Adds photos of the gallery, one after another; those after a failed one wait for the next try. */
    link(imageIds: readonly number[], linked?: () => void) {
      const waiting = imageIds.map((id) => ({ id, key: randomKey() }))
      return attempt(async () => {
        const owner = await ownerToChange()
        if (!owner) return
        await underWait(async () => {
          for (let next = waiting[0]; next; next = waiting[0]) {
            add(owner, await uploadService.linkUpload(next.id, owner, next.key))
            waiting.shift()
            linked?.()
          }
        }, { message: res('QV.UPLOADING') })
      })
    },

    /** A white sheet to draw on. */
    onNew() {
      const requestKey = randomKey()
      return attempt(async () => {
        const owner = await ownerToChange()
        if (!owner) return
        const { id: projectId, refId, images } = owner
        const type = ['form', 'template'].includes(owner.type) ? `scrub-${owner.type}` : 'scrub'
        const sheet = { projectId, refId: Number(refId) || undefined, type, lines: [] }
        const drawing = await underWait(() => scrubService.createScrub(sheet, requestKey))
        images.push({ projectId, imageId: drawing.refId, scrubId: drawing.id, type: drawing.type, refId, comment: '' })
        added?.(drawing.id)
        control.view(images.at(-1)!)
      })
    },

    /** Asks first: what was drawn on it is lost, and often it is the only picture of what lies behind a wall by now. */
    async remove(attachment: Attachment, name: string) {
      if (await confirmDelete({ confirmMsg: deleteQuestion(attachment.fileName || name) })) await control.delete(attachment)
    },

    delete: (attachment: Attachment) => changeOne(attachment, async (image, owner) => {
      await underWait(() => uploadService.deleteProjectImage(image.imageId!, owner.id))
      owner.images.splice(find(owner, image), 1)
    }),

    /** Turns a picture a quarter to the right. */
    turn: (attachment: Attachment) => changeOne(attachment, async ({ imageId }, { id }) => {
      await underWait(() => uploadService.uploadTransform(imageId!, { rotation: 90 }, id))
      turns[imageId!] = (turns[imageId!] ?? 1) + 1
    }),

    /** Stores the comment that an attachment has now. Its field knows by a failure that it is still to be saved. */
    saveComment: ({ comment, ...attachment }: Attachment) => changeOne(attachment, async (image, { id }) => {
      await uploadService.updateUpload(image.imageId!, { comment }, id)
      image.comment = comment
    }, insist),

    /** Opens a picture to be drawn on, and everything else to be looked at. */
    view(attachment: Attachment, readOnly?: boolean) {
      const { id, name, images } = toValue(given)
      if (!isMedia(attachment)) return control.download(attachment)
      if (open) return open(attachment)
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
