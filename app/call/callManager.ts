/*
 * Connects the phone of the support line to a reactive view. `listen` fetches a token, creates the
 * device and registers it; from then on the device's events set the status, and an incoming call
 * also starts a lookup of the caller. The device, the current connection and `isOpen` are shared
 * by the view's methods and the cleanup, which runs when the surrounding Vue scope ends. So
 * `callManager` has to be called within such a scope.
 */
import { onScopeDispose, reactive, watch } from 'vue'
import { showError } from '../core/dialogs/errors'
import { callService } from './callService'
import { voiceDevice, type VoiceConnection, type VoiceDevice } from './voiceDevice'

/** State of the support line. Its texts are CP.STATUS<n>. */
export enum CallStatus {
  NotReady = 0, Ready = 1, Registering = 2, IncomingCall = 3, Answering = 4, Connected = 5, Disconnected = 6, Error = 7,
}
const { NotReady, Ready, Registering, IncomingCall, Answering, Connected, Disconnected } = CallStatus

/** Controller of the support line's phone, which can be called while its screen is open. */
export function callManager() {
  let device: VoiceDevice | undefined
  let connection: VoiceConnection | undefined
  let isOpen = true
  const view = reactive({
    status: NotReady,
    lastError: '',
    /** What is known about the caller. */
    caller: [] as string[],

    async listen() {
      try {
        const { token } = await callService.generateToken('supportuser')
        device = await voiceDevice(token)
        // The scope may end while the token or the device is loading. The cleanup then finds no
        // device yet, so a late one is released here instead of being registered.
        if (!isOpen) return device.unregister()
        // The listeners come first, because a device may report "registering" while `register` is
        // still running, as that of `tabDevice` does.
        follow(device)
        device.register()
      } catch (failure) {
        showError(failure, { retry: view.listen })
      }
    },
    connect: (phoneNumber: string, userId?: string | null, clientUserId = '') =>
      device?.connect({ params: { To: phoneNumber, userId: userId ?? '', clientUserId, identity: '' } }),
    answer() {
      if (!connection) return
      // Set before `accept`, which may report the acceptance at once: in the other order,
      // "Answering" would overwrite "Connected".
      view.status = Answering
      connection.accept()
    },
    hangUp: () => device?.disconnectAll(),
  })

  function follow(device: VoiceDevice) {
    const become = (status: CallStatus) => () => { view.status = status }
    device.on('registered', become(Ready))
    device.on('registering', become(Registering))
    device.on('unregistered', become(NotReady))
    device.on('connect', become(Connected))
    device.on('error', (failure: Error) => Object.assign(view, { status: CallStatus.Error, lastError: failure.message }))
    device.on('disconnect', () => {
      view.status = Disconnected
      connection = undefined
    })
    device.on('incoming', (call: VoiceConnection) => {
      connection = call
      view.status = IncomingCall
      call.on('accept', become(Connected))
      call.on('cancel', become(Disconnected))
      call.on('disconnect', become(Disconnected))
    })
  }

  watch(() => view.status, async (status) => {
    if (status !== IncomingCall) return
    // If the request fails, the call can still be answered.
    const info = await callService.getCallerInfo().catch(() => undefined)
    // The first possible user is shown. Without one, only the phone number remains, as undefined
    // parts are dropped: a number and a name alone give a list of two.
    const { displayName, name, email, businessName } = info?.possibleUsers[0] ?? {}
    if (info) view.caller = [info.callerPhoneNumber, displayName, name, email, businessName].filter((part) => part !== undefined)
  })

  onScopeDispose(() => {
    isOpen = false
    // Hanging up comes before unregistering: the device for tabs closes its channel in
    // `unregister`, and could no longer tell the other side that the call has ended.
    device?.disconnectAll()
    device?.unregister()
    device = connection = undefined
  })
  view.listen()
  return view
}
