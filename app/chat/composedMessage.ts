import { computed, reactive } from 'vue'
import type { Attachment } from '../../model/attachment'
import { uploadService, type UploadResult } from '../attachments/uploadService'
import { askDialog } from '../core/dialogs/dialogs'
import { showError } from '../core/dialogs/errors'
import { underWait } from '../core/dialogs/waits'
import { pageState } from '../core/pageState'
import { randomKey } from '../core/records/createOnce'
import { holdPage } from '../core/records/leaving'
import { unsent } from '../core/records/unsent'
import { res } from '../core/texts/texts'
import AttachmentChooser from './AttachmentChooser.vue'

interface Content { msg: string, uploadGroupId: number | null, images: Attachment[] }
/** A message that was sent at least once. The server stores it only once, however often it is sent with the same key. */
interface Sent extends Content { key: string }

const nothing: Content & Partial<Sent> = { msg: '', uploadGroupId: null, images: [] }

type Post = (content: Omit<Content, 'images'>, requestKey: string) => Promise<void>

/** The keys of all messages that were sent since the page was loaded. */
const page = pageState(() => ({ sent: [] as string[] }))

/**
 * State of a message that is being written, with its pictures and files; `post` sends it. Until it has arrived, it is kept on this device,
 * separately for each `place`. With `addPeople`, the menu for attachments can also add people to the conversation.
 */
export function composedMessage(place: () => object, post: Post, addPeople?: () => void) {
  /** The message in the field. It has a key if it came back unsent and wasn't changed. */
  const draft = unsent<Content & Partial<Sent>>(() => JSON.stringify(place()))
  const onTheWay = unsent<Sent[]>(() => `sending/${JSON.stringify(place())}`)
  const written = () => draft.value ?? nothing

  function change(changes: Partial<Content>) {
    const { msg, uploadGroupId, images } = { ...written(), ...changes }
    draft.value = msg || uploadGroupId ? { msg, uploadGroupId, images } : null
  }
  const part = <Name extends keyof Content>(name: Name) =>
    computed({ get: (): Content[Name] => written()[name], set: (value) => change({ [name]: value }) })

  function forget({ key }: Sent) {
    const others = onTheWay.value?.filter((other) => other.key !== key)
    onTheWay.value = others?.length ? others : null
  }

  async function send(content: Sent) {
    const { msg, uploadGroupId, key } = content
    const release = holdPage()
    try {
      await post({ msg, uploadGroupId }, key)
      forget(content)
      return true
    } catch (failure) {
      const isFree = message.isEmpty
      if (isFree) putBack(content)
      // Something else was typed meanwhile: the message is sent again, or added to that.
      showError(failure, isFree ? {} : { retry: () => send(content), giveUp: () => putBack(content) })
      return false
    } finally {
      release()
    }
  }

  /** Puts a message that wasn't sent back into the field, below what is there already. */
  function putBack(content: Sent) {
    const { msg, uploadGroupId, images } = content
    if (message.isEmpty) draft.value = content
    else change({ msg: [message.msg, msg].filter(Boolean).join('\n'), ...message.uploadGroupId ? {} : { uploadGroupId, images } })
    forget(content)
  }

  const message = reactive({
    msg: part('msg'),
    uploadGroupId: part('uploadGroupId'),
    images: part('images'),
    get isEmpty(): boolean {
      return !message.msg && !message.uploadGroupId
    },

    async attach() {
      try {
        const group = message.uploadGroupId ?? (await underWait(uploadService.createUploadGroup)).id
        const result = await askDialog<UploadResult>(AttachmentChooser, { title: res('QV.SELECT'), popupStyle: true, props: { group, addPeople } })
        if (!result) return
        const added = (result.uploads ?? [result]).map(({ id: imageId, fileName, ext }) => ({ imageId, fileName, ext, type: 'chat' }))
        change({ uploadGroupId: group, images: [...message.images, ...added] })
      } catch (failure) {
        showError(failure, { retry: message.attach })
      }
    },

    async remove({ imageId }: Attachment) {
      try {
        await underWait(() => uploadService.deleteProjectImage(imageId!))
        const images = message.images.filter((image) => image.imageId !== imageId)
        change({ images, ...!images.length && { uploadGroupId: null } })
      } catch (failure) {
        showError(failure)
      }
    },

    clear() { draft.value = null },

    /** Returns whether the message was sent. */
    send() {
      const content = { key: randomKey(), ...written() }
      page.sent.push(content.key)
      onTheWay.value = [...onTheWay.value ?? [], content]
      message.clear()
      return send(content)
    },
  })

  // These messages were on the way when the page was closed or reloaded, and may not have arrived.
  for (const content of onTheWay.value ?? []) if (!page.sent.includes(content.key)) putBack(content)
  return message
}
