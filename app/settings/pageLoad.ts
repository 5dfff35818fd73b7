import { computed, reactive, ref, toRefs } from 'vue'
import { showError } from '../core/dialogs/errors'
import { underWait } from '../core/dialogs/waits'
import { on } from '../core/events'
import { getMessageFromRes } from '../core/http/serverErrorText'
import { askBeforeLeaving } from '../core/records/leaving'
import { savedRecord } from '../core/records/savedRecord'

/** Loads what a page of the settings shows. <SettingsPage :page="page"> then draws its slot, or says why it could not be loaded. */
export function pageLoad(ask: () => Promise<unknown>) {
  const page = reactive({ failure: '', isLoaded: false, load })
  let last: Promise<void> | undefined
  /** One after the other, so that the newest answer is what stays. */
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

/** What changed of a record; a save sends nothing else. */
export const pick = <T extends object>(record: T, fields: string[]) =>
  Object.fromEntries(Object.entries(record).filter(([field]) => fields.includes(field))) as Partial<T>

/** A page of the settings with its record and the button "Save", which leaves it: <SettingsPage :page="page" @save="page.save"> */
export function savedPage<T extends object>({ load, store, canSave = () => true, back }: {
  load: () => Promise<T>
  /** Gets what changed, and answers what is stored now, as far as the server tells it. */
  store: (changes: Partial<T>) => Promise<Partial<T> | undefined>
  canSave?: (record: T) => boolean
  back: () => void
}) {
  const saved = savedRecord<T & { id?: unknown }>({
    update: (record, modified) => store(pick(record, modified) as Partial<T>) as Promise<Partial<T & { id?: unknown }> | undefined>,
  })
  const page = pageLoad(async () => saved.take(await load()))
  // Without a connection it stays as it was.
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
