import { loadScript } from '../core/device/loadScript'
import { settings } from '../core/settings'
import { tabDevice } from './tabDevice'

type Listen<Names extends string> = (event: Names, listener: (detail: never) => void) => void

/** An incoming call. */
export interface VoiceConnection {
  accept: () => void
  on: Listen<'accept' | 'cancel' | 'disconnect'>
}

/** The functions of a voice service's device that the support line needs. */
export interface VoiceDevice {
  register: () => void
  unregister: () => void
  updateToken: (token: string) => void
  connect: (call: { params: Record<string, string> }) => void
  disconnectAll: () => void
  on: Listen<'registering' | 'registered' | 'unregistered' | 'error' | 'connect' | 'disconnect' | 'incoming'>
}

/** Returns the device of the voice service in the settings. Without one, calls go to the other tabs of this browser. */
export async function voiceDevice(token: string): Promise<VoiceDevice> {
  if (!settings.voiceScript) return tabDevice()
  await loadScript(settings.voiceScript)
  const Device = (window as unknown as Record<string, new (token: string) => VoiceDevice>)[settings.voiceName]
  return new Device(token)
}
