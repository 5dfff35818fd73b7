import { authPersistence } from '../device/authPersistence'
import { http } from './http'
import { nativeBridge } from '../device/nativeBridge'
import { pageState } from '../pageState'
import { isSignedIn } from '../user/signedIn'

const state = pageState(() => ({
  asking: undefined as Promise<string> | undefined,
  /** Id of the user or guest for whom this phone was last registered for push messages. */
  notifiedId: null as string | null,
}))

const knownId = () => (isSignedIn() ? authPersistence.getUserId() : authPersistence.getGuestAuth(true))

/** Returns the id of the user or guest. Guests get theirs from the server on the first call; `http` calls this before they save data. */
export async function fetchUserId(): Promise<string> {
  const id = knownId()
  if (!id) return (state.asking ??= askForId())
  if (nativeBridge.isApp() && id !== state.notifiedId) postNotificationToken()
  return id
}

async function askForId() {
  try {
    const id = String(await http.get('guest'))
    // A user who has signed in meanwhile keeps their own id.
    if (!knownId()) {
      authPersistence.setGuestAuth(id)
      if (isSignedIn()) authPersistence.setUserId(id)
      postNotificationToken()
    }
    return knownId()!
  } finally {
    state.asking = undefined
  }
}

/** Registers this phone for push messages to the current user or guest. */
export async function postNotificationToken() {
  const token = authPersistence.readFresh('NotificationToken')
  if (!token) return
  const id = knownId()
  state.notifiedId = id
  try {
    await http.post('notificationtoken', { token })
  } catch {
    state.notifiedId = null
    console.log(`Unable to update token for userId ${id}`)
  }
}
