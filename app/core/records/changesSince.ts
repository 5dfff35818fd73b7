import { changedFields } from '../../../model/objects'

/**
 * Returns a function for the changes of a form, to be called at each save: const changes = changesSince(given)
 * Fields that it has returned before are returned again, even if the user has taken the change back: if the response to the first save was
 * lost, the server may have that change.
 */
export function changesSince<T extends object>(before: T) {
  const sent = new Set<string>()
  return (now: T) => {
    for (const field of changedFields(before, now)) sent.add(field)
    return Object.fromEntries(Object.entries(now).filter(([field]) => sent.has(field))) as Partial<T>
  }
}
