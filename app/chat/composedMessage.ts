import { computed, reactive } from 'vue'
import type { Attachment } from '../../model/attachment'
import { uploadService, type UploadResult } from '../attachments/uploadService'
import { showDialog } from '../core/dialogs/dialogs'
import { showError } from '../core/dialogs/errors'
import { readyForMessage } from '../core/dialogs/messages'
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

/** The keys of the messages that are being sent, and the end of the last one: each waits for it, so that none can overtake another. */
const page = pageState(() => ({ sending: [] as string[], last: Promise.resolve() as Promise<unknown> }))

/**
 * State of a message that is being written, with its pictures and files; `post` sends it. Messages are kept on this device until they have
 * arrived, separately for each `place`. With `addPeople`, the menu for attachments can also add people to the conversation.
 */
export function composedMessage(place: () => object, post: Post, addPeople?: () => void) {
  const kept = unsent<Message[]>(() => `messages/${JSON.stringify(place())}`)
  const messages = () => kept.value ?? []
  function keep(next: Message[]) {
    const filled = next.filter(({ msg, uploadGroupId }) => msg || uploadGroupId)
    kept.value = filled.length ? filled : null
  }
  const isOnTheWay = ({ key }: Message) => page.sending.includes(key)
  /** The message in the field: the oldest one that isn't being sent. So a message that can't be sent comes back into the field. */
  const written = () => messages().find((message) => !isOnTheWay(message))

  /** Changes the message in the field. It gets a new key, because the server ignores a message whose key it knows. */
  function change(changes: Partial<Content>) {
    const old = written()
    const next = { ...nothing, ...old, ...changes, key: randomKey() }
    keep(old ? messages().map((message) => (message.key === old.key ? next : message)) : [...messages(), next])
  }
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
    sending: computed((): Content[] => messages().filter(isOnTheWay)),

    async attach() {
      try {
        const group = message.uploadGroupId ?? (await underWait(uploadService.createUploadGroup)).id
        const added = (result: UploadResult) => {
          const images = (result.uploads ?? [result]).map(({ id: imageId, fileName, ext }) => ({ imageId, fileName, ext, type: 'chat' }))
          change({ uploadGroupId: group, images: [...message.images, ...images] })
        }
        showDialog(AttachmentChooser, { title: res('QV.SELECT'), popupStyle: true, props: { group, added, addPeople } })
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
      const sent = page.last.then(() => post({ msg, uploadGroupId }, key))
      page.last = sent.catch(() => {})
      function end() {
        page.sending.splice(page.sending.indexOf(key), 1)
        release()
      }
      try {
        await sent
        keep(messages().filter((message) => message.key !== key))
        end()
        return true
      } catch (failure) {
        showError(failure)
        // Until then, the text doesn't come back into the field, because the user may be typing the next message there.
        readyForMessage().then(end)
        return false
      }
    },
  })
  return message
}
