/*
 * Carries calls between browser tabs as signals on a `BroadcastChannel`, which doesn't deliver a
 * signal to its sender. `connect` rings in the other tabs; the first "accept" connects the caller
 * and ends the ringing elsewhere. Each device has at most one current call, and the key in each
 * signal tells whether it concerns that call.
 */
import type { VoiceConnection, VoiceDevice } from './voiceDevice'
import { randomKey } from '../core/records/createOnce'

type Signal = { type: 'ring' | 'accept' | 'end', call: string }

function listeners() {
  const all = new Map<string, ((detail: never) => void)[]>()
  return {
    on: (event: string, listener: (detail: never) => void) => { all.set(event, [...all.get(event) ?? [], listener]) },
    tell: (event: string, detail?: unknown) => all.get(event)?.forEach((listener) => listener(detail as never)),
  }
}

/** Replaces a voice service: calls go to the other tabs of this browser in which a device is registered. */
export function tabDevice(): VoiceDevice {
  const { on, tell } = listeners()
  const line = new BroadcastChannel('bildora-calls')
  let isRegistered = false
  /** The current call. Only an incoming one has a `connection`, which informs the listeners of that call. */
  let current: { call: string, isAnswered: boolean, connection?: ReturnType<typeof listeners> } | undefined
  const send = (type: Signal['type'], call: string) => line.postMessage({ type, call } satisfies Signal)

  function end() {
    const ended = current
    // Cleared before the listeners are told, so that one that hangs up in response finds no call
    // and sends no second "end".
    current = undefined
    ended?.connection?.tell(ended.isAnswered ? 'disconnect' : 'cancel')
    tell('disconnect')
  }

  line.onmessage = ({ data: { type, call } }: MessageEvent<Signal>) => {
    // A tab that isn't registered or already has a call ignores the ring without an answer.
    if (type === 'ring' && isRegistered && !current) {
      const connection = listeners()
      current = { call, isAnswered: false, connection }
      const accept = () => {
        // The call may have ended, or been taken in another tab, before the user answers.
        if (current?.call !== call) return
        current.isAnswered = true
        send('accept', call)
        connection.tell('accept')
      }
      tell('incoming', { accept, on: connection.on } satisfies VoiceConnection)
    } else if (current?.call === call) {
      // Example: A rings in B and C, and B accepts. A has no `connection` and becomes connected; C
      // has one and reports "cancel". C sends no "end", so the call of A and B goes on.
      if (type === 'end' || current.connection) return end() // An incoming call was accepted in another tab.
      current.isAnswered = true
      tell('connect')
    }
  }

  return {
    on,
    register() {
      tell('registering')
      setTimeout(() => {
        isRegistered = true
        tell('registered')
      })
    },
    unregister() {
      isRegistered = false
      line.close()
      tell('unregistered')
    },
    updateToken() {},
    connect() {
      current = { call: randomKey(), isAnswered: false }
      send('ring', current.call)
    },
    disconnectAll() {
      if (!current) return
      // Sent before `end` forgets the key. In a tab that is ringing, this declines the call for
      // the caller and for all other tabs too.
      send('end', current.call)
      end()
    },
  }
}
