import { showError } from '../../core/dialogs/errors'
import { safeLink } from '../../core/navigation/links'
import { nativeBridge } from '../../core/device/nativeBridge'
import { underWait } from '../../core/dialogs/waits'
import { businessAccountService } from './businessAccountService'

/** This page, for the way back: its own address in a browser; one that opens the iOS app again inside of that. */
const returnUrl = () => (nativeBridge.isNativeiOS() ? location.href.replace(/^[^:]+/, nativeBridge.getNativeProtocol()) : location.href)

/** Leads to the provider's pages, where the business gets its account for card payments. */
export async function linkStripeAccount() {
  try {
    const { redirectURL } = await underWait(() => businessAccountService.createStripeAccount(returnUrl()))
    const address = safeLink(redirectURL)
    if (address) location.assign(address)
  } catch (failure) {
    showError(failure)
  }
}
