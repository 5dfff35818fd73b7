type Fields = Record<string, unknown>

/** Lists too. */
const isRecord = (value: unknown): value is Fields => typeof value === 'object' && value !== null
const isAbsent = (value: unknown) => value === null || value === undefined

/** Merges changes into a record in place, so that whoever shows it keeps its objects. Lists keep their length. */
export function add(target: unknown, changes: unknown): unknown {
  if (!isRecord(target) || !isRecord(changes)) return target ?? changes
  for (const [key, value] of Object.entries(changes)) {
    if (key === '__proto__') continue
    if (isRecord(target[key])) add(target[key], value)
    else if (!Array.isArray(target)) target[key] = value
  }
  return target
}

/** What changed from one version of a record to the next, as `add` takes it. Lists are compared place by place. */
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
    } else if ((was || is) && was != is) { // Ids come as numbers and as digit text.
      changes[key] = is
    }
  }
  return changes
}

const unlessEmpty = (change: unknown) => (isRecord(change) && Object.keys(change).length ? change : undefined)

/** The fields in which a record differs from what it was: a save that names them leaves the rest to others. */
export const changedFields = <T extends object>(before: T, after: T) =>
  (Object.keys(after) as (keyof T & string)[]).filter((field) => JSON.stringify(after[field]) !== JSON.stringify(before[field]))
/** The same with their values. */
export const changedPart = <T extends object>(before: T, after: T) =>
  Object.fromEntries(changedFields(before, after).map((field) => [field, after[field]])) as Partial<T>

/** A copy through JSON. It takes reactive records, which structuredClone refuses. */
export const deepClone = <T>(value: T): T => (value === undefined ? value : JSON.parse(JSON.stringify(value)))
