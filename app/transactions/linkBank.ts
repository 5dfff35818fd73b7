import { loadScript } from '../core/device/loadScript'
import { nativeBridge } from '../core/device/nativeBridge'
import { confirm } from '../core/dialogs/messages'
import { settings } from '../core/settings'
import { language, res } from '../core/texts/texts'

interface Widget { open: () => void }
interface Provider {
  create: (options: {
    token: string, countryCodes: string[], language: string
    onLoad: () => void, onSuccess: (publicToken: string) => void, onExit: () => void
  }) => Widget
}

let script: Promise<unknown> | undefined

/** Lets the user sign in at their bank, in the provider's window. Returns a token for the link, or nothing if the user left. */
export async function linkBank(token: string) {
  if (nativeBridge.isApp()) return new Promise<string | undefined>((done) => nativeBridge.plaidConnect(token, done))
  if (!settings.bankScript) {
    const isWanted = await confirm({ caption: res('SETTINGS.PLAID'), msg: res('BANK.TRIAL'), yesText: 'QV.CONNECT', noText: 'QV.CANCEL' })
    return isWanted ? 'trial-bank' : undefined
  }
  try {
    await (script ??= loadScript(settings.bankScript))
  } catch (failure) {
    script = undefined
    throw failure
  }
  return new Promise<string | undefined>((done) => {
    const widget = (window as unknown as { Plaid: Provider }).Plaid.create({
      token, countryCodes: ['US', 'CA'], language: language.value ?? 'en', onLoad: () => widget.open(), onSuccess: done, onExit: () => done(undefined),
    })
  })
}
