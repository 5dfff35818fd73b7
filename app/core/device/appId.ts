import { authPersistence } from './authPersistence'

/** Returns the random id of this installation. It never changes. */
export function getAppId(): string {
  const known = authPersistence.getValue('appId')
  if (known) return known
  const [random] = crypto.getRandomValues(new BigUint64Array(1))
  const id = (random % 10n ** 16n).toString(16)
  authPersistence.setValue('appId', id)
  return id
}
