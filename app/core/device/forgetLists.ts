import { authPersistence, deletable, storage } from './authPersistence'

/** Deletes the lists that the device keeps for the signed-in user. Unsent texts stay: signing in again can restore a deleted account. */
export function forgetLists() {
  const start = `ls.LocalCache-${authPersistence.getUserId()}-`
  const lists = Object.keys(storage ?? {}).filter((name) => name.startsWith(start) && deletable.test(name))
  for (const name of lists) authPersistence.setValue(name.slice('ls.'.length), null)
}
