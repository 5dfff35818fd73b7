import { reactive, watch } from 'vue'
import type { Attachment } from '../../model/attachment'
import { uploadService, type UploadResult } from '../attachments/uploadService'
import { askDialog } from '../core/dialogs/dialogs'
import { showError } from '../core/dialogs/errors'
import { underWait } from '../core/dialogs/waits'
import { randomKey } from '../core/records/createOnce'
import { holdPage } from '../core/records/leaving'
import { unsent } from '../core/records/unsent'
import { res } from '../core/texts/texts'
import AttachmentChooser from './AttachmentChooser.vue'

interface Content { msg: string, uploadGroupId: number | null, images: Attachment[] }
const nothing = (): Content => ({ msg: '', uploadGroupId: null, images: [] })
const contentOf = ({ msg, uploadGroupId, images }: Content): Content => ({ msg, uploadGroupId, images })

type Post = (content: Omit<Content, 'images'>, requestKey: string) => Promise<void>

/**
 * State of a message that is being written, with its pictures and files; `post` sends it. Until then the text is kept on this device,
 * separately for each `place`. With `addPeople`, the menu for attachments can also add people to the conversation.
 */
export function composedMessage(place: () => object, post: Post, addPeople?: () => void) {
  const draft = unsent<Content>(() => JSON.stringify(place()))
  /** The message that came back into the field, and its key. An unchanged retry uses the same key, so the server stores it only once. */
  let returned: { content: string, key: string } | undefined

  async function send(content: Content, key: string) {
    const { msg, uploadGroupId } = content
    const release = holdPage()
    try {
      await post({ msg, uploadGroupId }, key)
      return true
    } catch (failure) {
      const isFree = message.isEmpty
      if (isFree) putBack(content, key)
      // Something else was typed meanwhile: the message is sent again, or added to that.
      showError(failure, isFree ? {} : { retry: () => send(content, key), giveUp: () => putBack(content, key) })
      return false
    } finally {
      release()
    }
  }

  /** Puts a message that couldn't be sent back into the field, below what is there already. */
  function putBack(content: Content, key: string) {
    if (message.isEmpty) returned = { content: JSON.stringify(content), key }
    const { msg, ...attached } = content
    Object.assign(message, { msg: [message.msg, msg].filter(Boolean).join('\n') }, message.uploadGroupId ? {} : attached)
    keep()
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

    /** Returns whether the message was sent. */
    send() {
      const content = contentOf(message)
      const key = returned?.content === JSON.stringify(content) ? returned.key : randomKey()
      returned = undefined
      message.clear()
      return send(content, key)
    },
  })

  const keep = () => { draft.value = message.isEmpty ? null : contentOf(message) }
  // Synchronous, so that the text is kept even if the dialog closes right after: its watchers end with it.
  watch(message, keep, { flush: 'sync' })
  return message
}
