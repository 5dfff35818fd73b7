import { ref, shallowRef, toRaw, type Ref } from 'vue'
import { deepClone, pickAll } from '../../../model/objects'
import { isUnanswered, statusMeanwhile } from '../http/response'
import { onClosing } from './closing'

/** `seenStatus`: when the status is changed, the old status that the user saw. The server refuses the change if that is outdated. */
export interface SaveOptions { keepalive?: boolean, seenStatus?: unknown }

interface Saving<T> {
  /** Sends the record, or only its id and the fields in `modified`. Returns the stored values, as far as the server answers them. */
  update: (record: Partial<T>, modified: string[], options?: SaveOptions) => Promise<Partial<T> | undefined>
  /** Returns whether `update` creates the record. When that is repeated after a lost response, the server answers the first attempt. */
  isNew?: (record: Partial<T>) => boolean
  /** Fields that are never sent by `update`, because other requests save them. */
  except?: (keyof T)[]
  /** Returns the changed parts of a field, if they are saved separately: ['design.12', 'design.15'] */
  parts?: (field: keyof T, now: unknown, before: unknown) => string[] | undefined
  /**
   * For fields whose objects are used elsewhere: called before a save, returns a function that copies the server's changes into them. That
   * function returns false if it can't, because others have added or removed some; then the whole field is replaced.
   */
  inPlace?: { [Field in keyof T]?: (live: T[Field]) => (former: T[Field], answered: T[Field]) => boolean }
}

const differ = (one: unknown, other: unknown) => JSON.stringify(one) !== JSON.stringify(other)

/**
 * Holds a record while it is edited, together with the values that the server has. All records are saved this way.
 * A save sends only the changed fields, so that changes by others stay. Saves run one after the other. Values in the response, such as
 * ids and totals, are taken over unless they were edited meanwhile. The changes of a failed save are sent with the next one.
 */
export function savedRecord<T extends { id?: unknown }>({ update, isNew, except = [], parts, inPlace = {} }: Saving<T>) {
  const record = ref() as Ref<T | undefined>
  /** The values that the server has. Always replaced as a whole, so that views which show unsaved changes are redrawn. */
  const stored = shallowRef<Partial<T>>({})
  /**
   * Names of fields and parts that were sent without getting a response. The server may have the old or the new values, so the next save
   * sends them again, even if the user has taken the change back.
   */
  const unsure = shallowRef<string[]>([])
  let last: Promise<unknown> = Promise.resolve()
  let sends = 0
  /** What the first attempt to create the record has sent. */
  let first: T | undefined
  /** Names of all fields that the server has sent. */
  const known = new Set<string>()

  /** Marks values as saved. `...fields` keeps undefined values, which deepClone leaves out. */
  const note = (fields: Partial<T>) => { stored.value = { ...stored.value, ...fields, ...deepClone(fields) } }

  const isOf = (fields: (keyof T)[]) => (name: string) => fields.includes(name.split('.')[0] as keyof T)
  const makeSure = (fields: (keyof T)[]) => { unsure.value = unsure.value.filter((name) => !isOf(fields)(name)) }

  const partsOf = (field: keyof T, now: Partial<T>) => parts?.(field, now[field], stored.value[field])
  // Without changed parts, only the notation differs, such as null in place of a missing value.
  const isEdited = (field: keyof T, now: Partial<T>) => differ(now[field], stored.value[field]) && partsOf(field, now)?.length !== 0
  /** Returns the fields with unsaved changes. Compares the raw record, which is several times faster; for views pass the reactive one. */
  const changedFields = (only?: (keyof T)[], now = toRaw(record.value)) => (Object.keys(now ?? {}) as (keyof T)[]).filter((field) =>
    !except.includes(field) && (!only || only.includes(field)) && (unsure.value.some(isOf([field])) || isEdited(field, now!)))
  const namesOf = (fields: (keyof T)[], sent: Partial<T>) =>
    [...new Set([...unsure.value.filter(isOf(fields)), ...fields.flatMap((field) => partsOf(field, sent) ?? [String(field)])])]

  const status = 'status' as keyof T
  const seenStatus = (fields: (keyof T)[]) => (fields.includes(status) ? { seenStatus: stored.value[status] ?? 0 } : {})

  /** Takes values from the server, except for fields with unsaved changes. */
  function take(found: Partial<T>) {
    for (const field of Object.keys(found)) known.add(field)
    const { value } = record
    const unsaved = changedFields()
    if (value) {
      for (const field of Object.keys(found) as (keyof T)[]) {
        // Equal values are skipped: they would cause a useless redraw and replace objects that controls use.
        if (!unsaved.includes(field) && differ(value[field], found[field])) value[field] = deepClone(found[field]) as T[keyof T]
      }
    } else {
      record.value = deepClone(found) as T
    }
    // If the status was changed here, keeps the one that the user saw before: the server compares it with the current status. The same for
    // fields that are saved in parts: compared with the new value, parts changed by others would count as changed here.
    note({ ...found, ...pickAll(stored.value, unsaved.filter((field) => field === status || partsOf(field, value!))) })
  }

  /** Like take(), for a whole record: fields that the server no longer sends are emptied, such as the name of a client who was removed. */
  const takeWhole = (found: T) => take({ ...Object.fromEntries([...known].map((field) => [field, undefined])), ...found })

  async function send(only?: (keyof T)[]) {
    const fields = changedFields(only)
    if (!fields.length) return
    const sent = deepClone(toRaw(record.value!))
    const followers = (Object.keys(inPlace) as (keyof T)[]).map((field) => {
      const live = record.value![field]
      return [field, live, inPlace[field]!(live)] as const
    })
    const received = isNew?.(sent) ? first ??= sent : sent
    sends++
    const names = namesOf(fields, sent)
    const answer = await update(sent, names, seenStatus(fields)).catch((failure) => {
      if (isUnanswered(failure)) unsure.value = [...new Set([...unsure.value, ...names])]
      const now = statusMeanwhile(failure)
      if (now !== undefined) note({ [status]: now } as Partial<T>)
      throw failure
    })
    note(pickAll(received, fields))
    makeSure(fields)
    if (!answer) return
    for (const [field, live, follow] of followers) {
      const { [field]: answered } = answer
      // If the record was loaded again meanwhile, its field has new objects.
      if (!answered || record.value![field] !== live || !follow(stored.value[field], answered)) continue
      note(pickAll(answer, [field]))
      delete answer[field]
    }
    take(answer)
    // The response to a repeated creation: changes made since the first attempt are saved now.
    if (received !== sent) await send(only)
  }

  /** Saves all changes, or only those of the given fields. */
  function save(only?: (keyof T)[]): Promise<void> {
    const saving = last.then(() => send(only))
    last = saving.catch(() => {})
    return saving
  }

  /** Registers a request that saves a part of the record by itself, such as a picture. */
  const addWrite = <Result>(write: Promise<Result>) => write.finally(() => { sends++ })

  /** Loads what others have changed. If something was saved during the request, the response is outdated and ignored. */
  async function renew(read: () => Promise<T>) {
    await last
    const before = sends
    const found = await read()
    if (sends === before) takeWhole(found)
  }

  /** Saves when the page is closed. Sends only the changed fields, because browsers limit the size of such requests. */
  const saveOnClosing = () => onClosing(() => {
    const fields = changedFields()
    if (!fields.length) return
    const part = pickAll(record.value!, ['id', ...fields])
    update(part, namesOf(fields, part), { keepalive: true, ...seenStatus(fields) }).catch(() => {})
  })

  /** Marks the current values as saved. */
  function forgetChanges() {
    note(record.value ?? {})
    unsure.value = []
  }

  /** Replaces unsaved changes, or only those of the given fields, with the values that the server has. */
  function undo(only?: (keyof T)[]) {
    const fields = changedFields(only)
    for (const field of fields) record.value![field] = deepClone(stored.value[field]) as T[keyof T]
    makeSure(fields)
  }

  /** Makes the next save send this field, although it hasn't changed. */
  const touch = (field: keyof T) => { stored.value = { ...stored.value, [field]: undefined } }

  const isChanged = () => changedFields(undefined, record.value).length > 0
  return { record, take, takeWhole, renew, save, addWrite, saveOnClosing, forgetChanges, undo, touch, isChanged }
}
