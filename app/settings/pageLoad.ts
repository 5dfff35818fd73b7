import { computed, reactive, ref, toRefs } from 'vue'
import { pick } from '../../model/objects'
import { showError } from '../core/dialogs/errors'
import { underWait } from '../core/dialogs/waits'
import { on } from '../core/events'
import { getMessageFromRes } from '../core/http/serverErrorText'
import { askBeforeLeaving } from '../core/records/leaving'
import { savedRecord } from '../core/records/savedRecord'

/** Loads the data of a settings page. <SettingsPage :page="page"> then shows its slot, or why loading has failed. */
export function pageLoad(ask: () => Promise<unknown>) {
  const page = reactive({ failure: '', isLoaded: false, load })
  let last: Promise<void> | undefined
  /** Waits for the previous load, so that the newest response wins. */
  function load() {
    last = underWait(async () => {
      await last
      await ask()
    }).then(() => { Object.assign(page, { failure: '', isLoaded: true }) }, (failure) => { page.failure = getMessageFromRes(failure) })
    return last
  }
  on('refresh', load)
  on('back-online', () => { if (page.failure || !page.isLoaded) load() })
  load()
  return page
}

/** Loads a settings page with a record to edit. Its button "Save" saves the changes and goes back: <SettingsPage :page="page"> */
export function savedPage<T extends object>({ load, store, canSave = () => true, back }: {
  load: () => Promise<T>
  /** Saves the changed fields. Returns the stored values, as far as the server sends them. */
  store: (changes: Partial<T>) => Promise<Partial<T> | undefined>
  canSave?: (record: T) => boolean
  back: () => void
}) {
  const saved = savedRecord<T & { id?: unknown }>({
    update: (record, modified) => store(pick(record, modified) as Partial<T>) as Promise<Partial<T & { id?: unknown }> | undefined>,
  })
  const page = pageLoad(async () => saved.take(await load()))
  // If this fails, the page stays as it is.
  on('seen-again', () => { if (page.isLoaded) saved.renew(load).catch(() => {}) })
  askBeforeLeaving(saved.isChanged)
  const isSaving = ref(false)
  async function save() {
    if (isSaving.value) return
    isSaving.value = true
    await underWait(() => saved.save()).then(back, showError)
    isSaving.value = false
  }
  return reactive({
    ...toRefs(page), record: saved.record, save,
    canSave: computed(() => !!saved.record.value && saved.isChanged() && canSave(saved.record.value as T)),
  })
}
