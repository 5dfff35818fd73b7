import { reactive, watch } from 'vue'
import type { Attachment } from '../../model/attachment'
import { uploadService, type UploadResult } from '../attachments/uploadService'
import { askDialog } from '../core/dialogs/dialogs'
import { showError } from '../core/dialogs/errors'
import { underWait } from '../core/dialogs/waits'
import { randomKey } from '../core/records/createOnce'
import { unsent } from '../core/records/unsent'
import { res } from '../core/texts/texts'
import AttachmentChooser from './AttachmentChooser.vue'

interface Content { msg: string, uploadGroupId: number | null, images: Attachment[] }
const nothing = (): Content => ({ msg: '', uploadGroupId: null, images: [] })
const contentOf = ({ msg, uploadGroupId, images }: Content): Content => ({ msg, uploadGroupId, images })

type Post = (content: Omit<Content, 'images'>, requestKey: string) => Promise<void>

/**
 * What somebody is writing, with its pictures and files. `post` sends it. Until then the device keeps it
 * for this place. With `addPeople` others can be brought into the conversation where something is attached.
 */
export function composedMessage(place: () => object, post: Post, addPeople?: () => void) {
  const draft = unsent<Content>(() => JSON.stringify(place()))
  /** What could not be sent: sent again unchanged, it is the same message to the server. */
  let failed: { content: string, key: string } | undefined

  async function send(content: Content) {
    const written = JSON.stringify(content)
    const key = failed?.content === written ? failed.key : randomKey()
    const { msg, uploadGroupId } = content
    try {
      await post({ msg, uploadGroupId }, key)
      failed = undefined
      return true
    } catch (failure) {
      failed = { content: written, key }
      // Back into the field, unless something else was typed there meanwhile.
      if (message.isEmpty) Object.assign(message, content)
      keep()
      showError(failure, message.msg === msg ? {} : { retry: () => send(content) })
      return false
    }
  }

  const message = reactive({
    ...nothing(),
    ...draft.value,
    get isEmpty(): boolean {
      return !message.msg && !message.uploadGroupId
    },

    async attach() {
      try {
        const group = message.uploadGroupId ?? (await underWait(uploadService.createUploadGroup)).id
        const result = await askDialog<UploadResult>(AttachmentChooser, { title: res('QV.SELECT'), popupStyle: true, props: { group, addPeople } })
        if (!result) return
        message.uploadGroupId = group
        for (const { id: imageId, fileName, ext } of result.uploads ?? [result]) message.images.push({ imageId, fileName, ext, type: 'chat' })
      } catch (failure) {
        showError(failure, { retry: message.attach })
      }
    },

    async remove({ imageId }: Attachment) {
      try {
        await underWait(() => uploadService.deleteProjectImage(imageId!))
        message.images = message.images.filter((image) => image.imageId !== imageId)
        if (!message.images.length) message.uploadGroupId = null
      } catch (failure) {
        showError(failure)
      }
    },

    clear: () => void Object.assign(message, nothing()),

    /** Answers whether it was sent. */
    send() {
      const content = contentOf(message)
      message.clear()
      return send(content)
    },
  })

  const keep = () => { draft.value = message.isEmpty ? null : contentOf(message) }
  // At once: a dialog that closes takes its watchers along.
  watch(message, keep, { flush: 'sync' })
  return message
}
