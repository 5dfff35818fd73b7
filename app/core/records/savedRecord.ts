import { ref, shallowRef, toRaw, type Ref } from 'vue'
import { deepClone } from '../../../model/objects'
import { statusMeanwhile } from '../http/answer'
import type { SaveOptions } from '../http/recordService'
import { onClosing } from './closing'

interface Saving<T> {
  /** Sends a record, or its id with the part that `modified` names, and answers what is stored now, as far as the server tells it. */
  update: (record: Partial<T>, modified: string[], options?: SaveOptions) => Promise<Partial<T> | undefined>
  /** Fields that are never sent by it: they have requests of their own. */
  except?: (keyof T)[]
  /** Names the changed parts of a field in place of the field: design.12|design.15 */
  parts?: (field: keyof T, now: unknown, before: unknown) => string[] | undefined
  /** For a field whose objects others hold: is told when it goes out, and answers how the server's changes reach these objects. */
  inPlace?: { [Field in keyof T]?: (live: T[Field]) => (sent: T[Field], answered: T[Field]) => void }
}

const differ = (one: unknown, other: unknown) => JSON.stringify(one) !== JSON.stringify(other)

/**
 * The one way of saving: a record as it is edited, beside what the server has of it.
 * A save sends only the fields that changed, so that others' changes stay; saves go out one after the other; what the server
 * answers, such as ids and totals, fills in all that was not edited since; a failed save keeps its changes for the next one.
 */
export function savedRecord<T extends { id?: unknown }>({ update, except = [], parts, inPlace = {} }: Saving<T>) {
  const record = ref() as Ref<T | undefined>
  /** Replaced as a whole, so that whoever shows whether something is unsaved redraws. */
  const stored = shallowRef<Partial<T>>({})
  let last: Promise<unknown> = Promise.resolve()
  let sends = 0

  /** A field without a value counts, too: a copy alone would leave it out. */
  const note = (fields: Partial<T>) => { stored.value = { ...stored.value, ...fields, ...deepClone(fields) } }
  const pick = (from: Partial<T>, fields: (keyof T)[]) => Object.fromEntries(fields.map((field) => [field, from[field]])) as Partial<T>

  /** Where nothing has to redraw by it, the plain record is compared several times faster. */
  const changedFields = (only?: (keyof T)[], now = toRaw(record.value)) => (Object.keys(now ?? {}) as (keyof T)[]).filter((field) =>
    !except.includes(field) && (!only || only.includes(field)) && differ(now![field], stored.value[field]))
  const namesOf = (fields: (keyof T)[], sent: Partial<T>) =>
    fields.flatMap((field) => parts?.(field, sent[field], stored.value[field]) ?? [String(field)])

  const status = 'status' as keyof T
  const seenStatus = (fields: (keyof T)[]) => (fields.includes(status) ? { seenStatus: stored.value[status] ?? 0 } : {})

  /** Takes what the server has; what is not saved yet stays. */
  function take(found: Partial<T>) {
    const unsaved = changedFields()
    const { value } = record
    if (value) {
      for (const field of Object.keys(found) as (keyof T)[]) {
        // The same value again would redraw for nothing, and replace objects that controls hold.
        if (!unsaved.includes(field) && differ(value[field], found[field])) value[field] = deepClone(found[field]) as T[keyof T]
      }
    } else {
      record.value = deepClone(found) as T
    }
    // The server compares the status that was read before it was changed here.
    note(unsaved.includes(status) ? { ...found, [status]: stored.value[status] } : found)
  }

  async function send(only?: (keyof T)[]) {
    const fields = changedFields(only)
    if (!fields.length) return
    const sent = deepClone(toRaw(record.value!))
    const followers = (Object.keys(inPlace) as (keyof T)[]).map((field) => [field, inPlace[field]!(record.value![field])] as const)
    sends++
    const answer = await update(sent, namesOf(fields, sent), seenStatus(fields)).catch((failure) => {
      const now = statusMeanwhile(failure)
      if (now !== undefined) note({ [status]: now } as Partial<T>)
      throw failure
    })
    note(pick(sent, fields))
    if (!answer) return
    for (const [field, follow] of followers) {
      const { [field]: answered } = answer
      if (!answered) continue
      follow(sent[field], answered)
      note(pick(answer, [field]))
      delete answer[field]
    }
    take(answer)
  }

  /** Saves all changes, or those of some fields. */
  function save(only?: (keyof T)[]): Promise<void> {
    const saving = last.then(() => send(only))
    last = saving.catch(() => {})
    return saving
  }

  /** Reads what others have changed. An answer that was overtaken by a save would take back what was typed. */
  async function renew(read: () => Promise<T>) {
    await last
    const before = sends
    const found = await read()
    if (sends === before) take(found)
  }

  /** A page that closes sends what changed, and of large records nothing else. */
  const saveOnClosing = () => onClosing(() => {
    const fields = changedFields()
    if (!fields.length) return
    const part = pick(record.value!, ['id', ...fields])
    update(part, namesOf(fields, part), { keepalive: true, ...seenStatus(fields) }).catch(() => {})
  })

  /** From here on, what stands in the record counts as saved. */
  const forgetChanges = () => note(record.value ?? {})

  /** What is not saved yet becomes again what the server has. */
  function undo() {
    for (const field of changedFields()) record.value![field] = deepClone(stored.value[field]) as T[keyof T]
  }

  /** The next save sends this field as well, though nobody has changed it. */
  const touch = (field: keyof T) => { stored.value = { ...stored.value, [field]: undefined } }

  const isChanged = () => changedFields(undefined, record.value).length > 0
  return { record, take, renew, save, saveOnClosing, forgetChanges, undo, touch, isChanged }
}
