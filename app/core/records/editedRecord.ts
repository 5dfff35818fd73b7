import { computed, getCurrentInstance, onScopeDispose, provide, reactive, ref, type Ref } from 'vue'
import { editingKey } from './editing'
import { showError } from '../dialogs/errors'
import { broadcast, on } from '../events'
import { escapeMarkup } from '../texts/markup'
import { confirmDelete } from '../dialogs/messages'
import { navigateTo, show404, updateUrl } from '../navigation/navigation'
import type { RecordService } from '../requests/recordService'
import { beforeLeave, router } from '../navigation/router'
import { serverUrls } from '../requests/serverUrls'
import { res, type TextKey } from '../texts/texts'
import { underWait } from '../dialogs/waits'

interface Fields { id?: number | string | null, name?: string | null, readOnly?: boolean | null }

/**
 * Loads the record whose id is in the address, or creates a new one, and saves its changes:
 * editedRecord(clientService, { path: '/client', list: '/clients' })
 * Only changed fields are saved. A refresh keeps unsaved changes, and leaving the screen waits until they are saved.
 */
export function editedRecord<T extends Fields>(service: RecordService<T>, { path, list, fresh = {} as T, deleteCaption }: {
  /** The address of the record's screen, without the id. */
  path: string
  /** The address to go to after deleting. */
  list: string
  /** The fields of a new record. */
  fresh?: T
  deleteCaption?: TextKey
}) {
  const record = ref() as Ref<T | undefined>
  /** The record as the server has it. */
  let stored = {} as T
  let lastSave: Promise<unknown> = Promise.resolve()

  function idInAddress() {
    const { lang, ...ids } = router.currentRoute.value.params
    return Object.values(ids).flat().find(Boolean)
  }

  const changedFields = () => (Object.keys(record.value ?? {}) as (keyof T)[])
    .filter((field) => JSON.stringify(record.value![field]) !== JSON.stringify(stored[field]))

  async function load() {
    const id = idInAddress()
    try {
      const found = await underWait(() => (id ? service.get(id) : service.create(fresh)))
      const unsaved = Object.fromEntries(changedFields().map((field) => [field, record.value![field]]))
      stored = structuredClone(found)
      record.value = { ...found, ...unsaved }
      if (!id) updateUrl(`${path}/${found.id}`)
    } catch (failure) {
      if ((failure as { status: number }).status === 404) show404()
      else showError(failure, { retry: load })
    }
  }

  /** Saves run one after another, so an older value cannot replace a newer one. */
  function save() {
    const saving = lastSave.catch(() => {}).then(async () => {
      const fields = changedFields()
      if (!fields.length) return
      const sent: T = JSON.parse(JSON.stringify(record.value))
      await service.update(sent.id!, sent, fields).catch((failure) => { showError(failure); throw failure })
      for (const field of fields) stored[field] = sent[field]
    })
    lastSave = saving
    return saving
  }

  async function remove() {
    const { id, name } = record.value!
    const confirmMsg = res('QV.DELETECONFIRM1') + escapeMarkup(name ?? '') + res('QV.DELETECONFIRM2')
    if (!await confirmDelete({ caption: deleteCaption && res(deleteCaption), confirmMsg })) return
    // Without changes, leaving the screen does not save the deleted record.
    stored = record.value!
    await underWait(() => service.remove(id!)).then(() => navigateTo(list), showError)
  }

  const share = () => underWait(() => service.share(record.value!.id!))
    .then((shareId) => broadcast('share-url', { permalink: `${serverUrls.domainName()}${path}/${shareId}` }), showError)

  beforeLeave(() => underWait(save).then(() => true, () => false))
  const saveNow = () => { save() }
  globalThis.addEventListener?.('pagehide', saveNow)
  onScopeDispose(() => globalThis.removeEventListener?.('pagehide', saveNow))
  on('refresh', load)
  on('back-online', () => { if (!record.value) load() })
  load()

  const editing = reactive({ record, save, remove, share, isReadOnly: computed(() => !!record.value?.readOnly) })
  if (getCurrentInstance()) provide(editingKey, editing)
  return editing
}
