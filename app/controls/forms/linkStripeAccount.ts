import { showError } from '../../core/dialogs/errors'
import { safeLink } from '../../core/navigation/links'
import { underWait } from '../../core/dialogs/waits'
import { returnAddress } from '../../core/navigation/returnAddress'
import { businessAccountService } from './businessAccountService'

/** Opens the provider's pages, where the business creates its account for card payments. */
export async function linkStripeAccount() {
  try {
    const { redirectURL } = await underWait(() => businessAccountService.createStripeAccount(returnAddress()))
    const address = safeLink(redirectURL)
    if (address) location.assign(address)
  } catch (failure) {
    showError(failure)
  }
}
