import { beforeEach, expect, test, vi } from 'vitest'
import { on } from '../core/events'
import type { AccountModel } from './accountForm'
import { authService } from './authService'
import { validateReCaptcha } from './captcha'
import { createAccountController } from './createAccountController'
import { signInController } from './signInController'

vi.mock('./captcha')

const close = vi.fn()
let model: AccountModel

beforeEach(() => {
  vi.restoreAllMocks()
  close.mockClear()
  model = { email: 'maya@kilbride.example', password: 'paintbrush', confirmPassword: 'paintbrush', refresh: true }
  vi.spyOn(authService, 'getSignInProviders').mockResolvedValue([])
})

test('a double click signs in once; then the password is cleared and the screen refreshed', async () => {
  const logIn = vi.spyOn(authService, 'logIn').mockResolvedValue()
  const refresh = vi.fn()
  const off = on('refresh', refresh)
  const { form } = signInController(model, close)
  await Promise.all([form.submit(), form.submit()])
  off()
  expect(logIn.mock.calls).toEqual([['maya@kilbride.example', null, 'paintbrush']])
  expect([form.busy, form.model.password, close.mock.calls.length, refresh.mock.calls.length]).toEqual([false, '', 1, 1])
})

test.each([
  [{ status: 400, data: { error_description: 'Wrong.' }, config: { url: 'Token' } }, { password: 'Wrong.' }],
  [{ status: 400, data: { error_description: 'Closed today.' }, config: { url: 'Account/Register' } }, { whole: 'Closed today.' }],
  [{ status: 400, data: { ModelState: { 'model.Password': ['Short.', 'Plain.'] } } }, { password: 'Short.' }],
  [{ status: 400, data: { ModelState: { 'model.Email': ['Taken.'], 'model.ConfirmPassword': ['Differs.'] } } }, { email: 'Taken.', confirmPassword: 'Differs.' }],
  [{ status: 400, data: { ModelState: { 'model.Country': ['Unknown country.'] } } }, { email: 'Unknown country.' }],
])('an error from the server is shown at the field that it concerns: %j', async (failure, errors) => {
  vi.spyOn(authService, 'createAccount').mockRejectedValue(failure)
  const { form } = createAccountController(model, close)
  await form.submit()
  expect(form.errors).toEqual(errors)
  expect([form.busy, form.model.password, close.mock.calls.length]).toEqual([false, 'paintbrush', 0])
})

test('if the server asks for a captcha, its token is sent; without a token, the error stays', async () => {
  const createAccount = vi.spyOn(authService, 'createAccount')
    .mockRejectedValue({ status: 400, data: { recaptchatRequired: true, error_description: 'Are you a person?' } })
  const { form } = createAccountController(model, close, { hideConfirmPassword: true })
  vi.mocked(validateReCaptcha).mockResolvedValueOnce(undefined)
  await form.submit()
  expect(form.errors).toEqual({ whole: 'Are you a person?' })

  vi.mocked(validateReCaptcha).mockResolvedValueOnce('token')
  createAccount.mockRejectedValueOnce({ status: 400, data: { recaptchatRequired: true } }).mockResolvedValueOnce()
  await form.submit()
  expect(createAccount).toHaveBeenLastCalledWith('maya@kilbride.example', 'paintbrush', 'paintbrush', { ReCaptchaToken: 'token' })
  expect(close).toHaveBeenCalledOnce()
})
