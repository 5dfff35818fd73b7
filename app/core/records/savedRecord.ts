import { onScopeDispose, ref, shallowRef, type Ref } from 'vue'

interface Saving<T> {
  /** Sends a record, or its id with the part that `modified` names, and answers what is stored now, as far as the server tells it. */
  update: (record: Partial<T>, modified: string[], options?: { keepalive?: boolean }) => Promise<Partial<T> | undefined>
  /** Fields that are never sent by it: they have requests of their own. */
  except?: (keyof T)[]
  /** Names the changed parts of a field in place of the field: design.12|design.15 */
  parts?: (field: keyof T, now: unknown, before: unknown) => string[] | undefined
}

const copy = <Value>(value: Value): Value => (value === undefined ? value : JSON.parse(JSON.stringify(value)))
const differ = (one: unknown, other: unknown) => JSON.stringify(one) !== JSON.stringify(other)

/**
 * The one way of saving: a record as it is edited, beside what the server has of it.
 * A save names what changed and sends nothing else over what others changed meanwhile; saves go out one after the other; what the
 * server answers, such as ids and totals, fills in all that was not edited since; a failed save keeps its changes for the next one.
 */
export function savedRecord<T extends { id?: unknown }>({ update, except = [], parts }: Saving<T>) {
  const record = ref() as Ref<T | undefined>
  /** Replaced as a whole, so that whoever shows whether something is unsaved redraws. */
  const stored = shallowRef<Partial<T>>({})
  let last: Promise<unknown> = Promise.resolve()

  const changedFields = () => (Object.keys(record.value ?? {}) as (keyof T)[])
    .filter((field) => !except.includes(field) && differ(record.value![field], stored.value[field]))

  /** Takes what the server has; what is not saved yet stays. */
  function take(found: Partial<T>) {
    const unsaved = new Set(changedFields())
    const { value } = record
    if (!value) {
      record.value = copy(found) as T
    } else {
      for (const field of Object.keys(found) as (keyof T)[]) {
        // The same value again would redraw for nothing, and replace objects that controls hold.
        if (!unsaved.has(field) && differ(value[field], found[field])) value[field] = copy(found[field]) as T[keyof T]
      }
    }
    stored.value = { ...stored.value, ...copy(found) }
  }

  async function send(only?: (keyof T)[]) {
    const fields = changedFields().filter((field) => !only || only.includes(field))
    if (!fields.length) return
    const sent = copy(record.value!)
    const modified = fields.flatMap((field) => parts?.(field, sent[field], stored.value[field]) ?? [String(field)])
    const answer = await update(sent, modified)
    stored.value = { ...stored.value, ...Object.fromEntries(fields.map((field) => [field, sent[field]])) }
    if (answer) take(answer)
  }

  /** Saves all changes, or those of some fields. */
  function save(only?: (keyof T)[]): Promise<void> {
    const saving = last.then(() => send(only))
    last = saving.catch(() => {})
    return saving
  }

  /** A page that closes sends what changed, and of large records nothing else. */
  function saveOnClosing() {
    const close = () => {
      const fields = changedFields()
      if (!fields.length) return
      const part = Object.fromEntries(['id' as keyof T, ...fields].map((field) => [field, record.value![field]])) as Partial<T>
      const modified = fields.flatMap((field) => parts?.(field, part[field], stored.value[field]) ?? [String(field)])
      update(part, modified, { keepalive: true }).catch(() => {}) // Nobody is left to read why.
    }
    globalThis.addEventListener?.('pagehide', close)
    onScopeDispose(() => globalThis.removeEventListener?.('pagehide', close))
  }

  /** From here on, what stands in the record counts as saved. */
  const forgetChanges = () => { stored.value = copy(record.value ?? {}) }

  return { record, take, save, saveOnClosing, forgetChanges, isChanged: () => changedFields().length > 0 }
}
