type Fields = Record<string, unknown>

/** Returns whether the value is an object or an array. */
const isRecord = (value: unknown): value is Fields => typeof value === 'object' && value !== null
const isAbsent = (value: unknown) => value === null || value === undefined

/** Merges changes into a record in place, so that references to its objects stay valid. Arrays keep their length. */
export function add(target: unknown, changes: unknown): unknown {
  if (!isRecord(target) || !isRecord(changes)) return target ?? changes
  for (const [key, value] of Object.entries(changes)) {
    if (key === '__proto__') continue
    if (isRecord(target[key])) add(target[key], value)
    else if (!Array.isArray(target)) target[key] = value
  }
  return target
}

/** Returns the changes between two versions of a record, to be merged with `add`. Arrays are compared index by index. */
export function diff(before: unknown, after: unknown): unknown {
  if (isAbsent(before) || isAbsent(after)) return before ?? after
  if (Array.isArray(before) && Array.isArray(after)) return before.map((entry, index) => unlessEmpty(diff(entry, after[index])))
  if (!isRecord(before) || !isRecord(after) || Array.isArray(before) || Array.isArray(after)) return undefined
  const changes: Fields = {}
  for (const key of new Set([...Object.keys(before), ...Object.keys(after)])) {
    const [was, is] = [before[key], after[key]]
    if (isRecord(was ?? is) && isRecord(is ?? was)) {
      const change = diff(was, is)
      if (Array.isArray(change) || unlessEmpty(change)) changes[key] = change
    } else if ((was || is) && was != is) { // Ids come as numbers and as text: 7 equals "7".
      changes[key] = is
    }
  }
  return changes
}

const unlessEmpty = (change: unknown) => (isRecord(change) && Object.keys(change).length ? change : undefined)

/** Tells whether two values differ as JSON. Null and undefined are the same. */
export const differs = (a: unknown, b: unknown) => JSON.stringify(a ?? null) !== JSON.stringify(b ?? null)

/** Returns the names of the changed fields. Saving only these keeps what others have changed in the other fields. */
export const changedFields = <T extends object>(before: T, after: T) =>
  (Object.keys(after) as (keyof T & string)[]).filter((field) => JSON.stringify(after[field]) !== JSON.stringify(before[field]))
/** Returns the changed fields with their values. */
export const changedPart = <T extends object>(before: T, after: T) =>
  Object.fromEntries(changedFields(before, after).map((field) => [field, after[field]])) as Partial<T>

/** Returns only these fields of a record. Those that it lacks stay missing. */
export const pick = <T extends object>(record: T, fields: readonly string[]) =>
  Object.fromEntries(Object.entries(record).filter(([field]) => fields.includes(field))) as Partial<T>
/** Like pick(), but with undefined for missing fields: `{ ...other, ...pickAll(record, fields) }` has none of these fields from `other`. */
export const pickAll = <T extends object>(record: Partial<T>, fields: readonly (keyof T)[]) =>
  Object.fromEntries(fields.map((field) => [field, record[field]])) as Partial<T>

/** Copies a value through JSON: structuredClone can't copy Vue's reactive objects. */
export const deepClone = <T>(value: T): T => (value === undefined ? value : JSON.parse(JSON.stringify(value)))
