/*
 * Checks which return address linkStripeAccount() sends and what it does with the reply. The
 * server call, the error dialog and `location` are replaced, so nothing leaves the test. The
 * counts of calls are cleared before each test, while the silent `showError` stays in place.
 */
import { beforeEach, expect, test, vi } from 'vitest'
import * as errors from '../../core/dialogs/errors'
import { nativeBridge } from '../../core/device/nativeBridge'
import { isWaiting } from '../../core/dialogs/waits'
import { businessAccountService } from './businessAccountService'
import { linkStripeAccount } from './linkStripeAccount'

const create = vi.spyOn(businessAccountService, 'createStripeAccount')
const showError = vi.spyOn(errors, 'showError').mockImplementation(() => {})
const assign = vi.fn()

beforeEach(() => {
  vi.clearAllMocks()
  vi.stubGlobal('location', { href: 'http://localhost:8080/settings/payment/stripe?tab=1', assign })
})

test('the provider sends the user back to this page, or to the phone app', async () => {
  create.mockResolvedValue({ redirectURL: 'https://pay.example/new' })
  await linkStripeAccount()
  expect(assign).toHaveBeenCalledExactlyOnceWith('https://pay.example/new')
  // Both answers hold for one call only, so just the second link is made as if in the iOS app.
  vi.spyOn(nativeBridge, 'isNativeiOS').mockReturnValueOnce(true)
  vi.spyOn(nativeBridge, 'getNativeProtocol').mockReturnValueOnce('com.bildora')
  await linkStripeAccount()
  // Each call has a single argument, so flat() gives a plain list of addresses. Only the scheme
  // differs: host, port, path and query stay.
  expect(create.mock.calls.flat()).toEqual(['http', 'com.bildora'].map((scheme) => `${scheme}://localhost:8080/settings/payment/stripe?tab=1`))
})

test('without an address the page stays open, and a failure is shown', async () => {
  create.mockResolvedValueOnce({})
  await linkStripeAccount()
  expect(showError).not.toHaveBeenCalled()
  create.mockRejectedValueOnce({ status: 400 })
  await linkStripeAccount()
  expect(showError).toHaveBeenCalledOnce()
  // Covers both attempts: the page was never left, and the wait has ended even after the rejected
  // request.
  expect([assign.mock.calls.length, isWaiting()]).toEqual([0, false])
})
