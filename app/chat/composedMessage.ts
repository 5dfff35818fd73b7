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
/** A message that hasn't arrived yet. The server stores it only once, however often it is sent with the same key. */
interface Message extends Content { key: string }

const nothing: Content = { msg: '', uploadGroupId: null, images: [] }

type Post = (content: Omit<Content, 'images'>, requestKey: string) => Promise<void>

/** The keys of the messages that are being sent. */
const page = pageState(() => ({ sending: [] as string[] }))

/**
 * State of a message that is being written, with its pictures and files; `post` sends it. Messages are kept on this device until they have
 * arrived, separately for each `place`. With `addPeople`, the menu for attachments can also add people to the conversation.
 */
export function composedMessage(place: () => object, post: Post, addPeople?: () => void) {
  const kept = unsent<Message[]>(() => `messages/${JSON.stringify(place())}`)
  const isOnTheWay = ({ key }: Message) => page.sending.includes(key)
  /** The message in the field: the oldest one that isn't being sent. So a message that can't be sent comes back into the field. */
  const written = () => kept.value?.find((message) => !isOnTheWay(message))

  /** Replaces the message with this key, or adds a new one. Without content, it is removed. */
  function keep({ msg, uploadGroupId, images }: Content, key?: string) {
    const next = msg || uploadGroupId ? [{ key: randomKey(), msg, uploadGroupId, images }] : []
    const all = kept.value ?? []
    const isKnown = all.some((message) => message.key === key)
    const messages = isKnown ? all.flatMap((message) => (message.key === key ? next : message)) : [...all, ...next]
    kept.value = messages.length ? messages : null
  }
  const change = (changes: Partial<Content>) => keep({ ...nothing, ...written(), ...changes }, written()?.key)
  const part = <Name extends keyof Content>(name: Name) =>
    computed({ get: (): Content[Name] => (written() ?? nothing)[name], set: (value) => change({ [name]: value }) })

  const message = reactive({
    msg: part('msg'),
    uploadGroupId: part('uploadGroupId'),
    images: part('images'),
    get isEmpty(): boolean {
      return !message.msg && !message.uploadGroupId
    },
    /** The messages that are being sent. */
    sending: computed((): Content[] => kept.value?.filter(isOnTheWay) ?? []),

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

    clear: () => change(nothing),

    /** Returns whether the message was sent. */
    async send() {
      const { key, msg, uploadGroupId } = written()!
      const release = holdPage()
      page.sending.push(key)
      try {
        await post({ msg, uploadGroupId }, key)
        keep(nothing, key)
        return true
      } catch (failure) {
        showError(failure)
        return false
      } finally {
        page.sending.splice(page.sending.indexOf(key), 1)
        release()
      }
    },
  })
  return message
}
