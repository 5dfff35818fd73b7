import { computed, getCurrentInstance, provide, reactive, ref } from 'vue'
import { isEditable, type AccessRight } from '../../../model/accessRights'
import { authPersistence } from '../device/authPersistence'
import { handleError, showError } from '../dialogs/errors'
import { confirmDelete, deleteQuestion } from '../dialogs/messages'
import { underWait } from '../dialogs/waits'
import { on } from '../events'
import { showMissing, updateUrl } from '../navigation/navigation'
import { stillHere } from '../navigation/screen'
import { isUnanswered, type ApiResponse } from '../http/response'
import type { RecordService } from '../http/recordService'
import { res, type TextKey } from '../texts/texts'
import { createOnce } from './createOnce'
import { editingKey } from './editing'
import { askBeforeLeaving } from './leaving'
import { savedRecord } from './savedRecord'

interface Fields { id?: number | string | null, name?: string | null, userId?: unknown, images?: unknown }

interface Options<T> {
  /** The address of the record's screen, without the id. */
  path: string
  /** The id in the address; undefined for a new record. */
  id?: number | string
  /** Leaves the screen. Also called after the record was deleted. */
  back: () => void
  /** Initial values of a new record. */
  fresh?: Partial<T>
  /** The user's right to records of this kind. */
  right?: () => AccessRight | null | undefined
  /** Additional query parameters of the request that reads the record. */
  query?: object
  /** Query parameters to create a new record at once, as a draft, so that pictures and other records can refer to it. */
  draft?: object
  deleteCaption?: TextKey
  /** Returns the record's title for the question before it is deleted; by default its `name`. */
  title?: (record: T) => string | null | undefined
}

/**
 * Manages the record of a screen: loads the record with the id in the address, or begins a new one.
 *   const view = editedRecord<Client>(clientService, { path: '/client', id: addressParams().clientId, back })
 * The "Save" button calls `view.saveAndLeave()`; leaving with unsaved changes asks the user first.
 */
export function editedRecord<T extends Fields>(service: RecordService<T>, options: Options<T>) {
  const { path, id, back, fresh = {}, right, query, draft, deleteCaption, title } = options
  const once = createOnce()
  const saved = savedRecord<T>({
    // Without `seenStatus`: the status that the user chooses replaces any other, such as one that a client got automatically.
    update: (sent, modified) => service.update(sent.id!, sent, modified),
    // Pictures are saved by requests of their own.
    except: ['images'],
  })
  const { record } = saved
  const isLoaded = ref(false)
  const isNew = !id
  const isHere = stillHere()

  /** Takes the record from the server. Fields that were edited before it arrived keep their values. */
  function arrive(found: T) {
    saved.takeWhole(found)
    isLoaded.value = true
    if (!id && isHere()) updateUrl(`${path}/${found.id}`)
  }

  async function load() {
    const known = record.value?.id ?? id
    try {
      const found = known && await underWait(() => service.get(known, query))
      if (found) arrive(found)
      // The response is empty if the user isn't signed in.
      else if (known) refused({ status: 404 })
      else if (draft) await underWait(() => create({}, draft))
    } catch (failure) {
      refused(failure)
    }
  }

  function refused(failure: unknown) {
    if (!isHere()) return
    const refusal = failure as ApiResponse
    if ([403, 404].includes(refusal.status)) showMissing(refusal)
    else showError(failure, { retry: load })
  }

  /** Loads what others have changed. If the server doesn't respond, the record stays as it is. */
  async function renew() {
    const known = record.value?.id
    if (!isLoaded.value || !known) return
    await saved.renew(() => service.get(known, query)).catch((failure) => { if (!isUnanswered(failure)) refused(failure) })
  }

  const create = async (sent: Partial<T>, more?: object) =>
    arrive(await once((requestKey) => service.create({ ...fresh, ...sent }, { ...more, requestKey })))

  let creating: Promise<void> | undefined
  async function store(only?: (keyof T)[]) {
    if (!record.value?.id && saved.isChanged()) await (creating ??= create(record.value!).finally(() => { creating = undefined }))
    if (record.value?.id) await saved.save(only)
  }

  /** Saves the record. A failure is shown and thrown again, so that callers don't continue. */
  const save = (only?: (keyof T)[]) => underWait(() => store(only)).catch(handleError)

  /** For a "Save" button: saves the record, then leaves the screen. */
  const saveAndLeave = () => save().then(back, () => {}) // A failure is shown already.

  async function remove() {
    const confirmMsg = deleteQuestion(title ? title(record.value!) : record.value?.name)
    if (!await confirmDelete({ caption: deleteCaption && res(deleteCaption), confirmMsg })) return
    await underWait(() => service.remove(record.value!.id!)).then(() => {
      saved.forgetChanges()
      back()
    }, showError)
  }

  if (isNew) {
    saved.take(fresh as T)
    saved.forgetChanges()
  }
  askBeforeLeaving(saved.isChanged)
  on('refresh', load)
  on('back-online', () => (isLoaded.value ? renew() : load()))
  on('seen-again', renew)
  load()

  const view = reactive({
    record, isLoaded, isNew, save, saveAndLeave, remove, back, addWrite: saved.addWrite,
    isChanged: computed(saved.isChanged),
    isReadOnly: computed(() => !!record.value?.id && !isEditable(right?.(), record.value, authPersistence.getUserId())),
  })
  if (getCurrentInstance()) provide(editingKey, view)
  return view
}
