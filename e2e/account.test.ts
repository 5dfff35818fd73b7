import type { Page } from 'playwright'
import { expect, test } from 'vitest'
import { desk, member, newAccount, openIn, password, person, phone } from './browser'

const newPassword = 'Brush-and-ladder-8'

async function signIn(page: Page, email: string, secret: string) {
  const dialog = page.getByRole('dialog', { name: 'Se connecter' })
  await dialog.getByLabel('Courriel').fill(email)
  await dialog.getByLabel('Mot de passe').fill(secret)
  await dialog.getByLabel('Mot de passe').press('Enter')
}

test('a user changes language, password and address, deletes the account, and restores it by signing in', async () => {
  const [email, newEmail] = [await newAccount('maya'), `new.${crypto.randomUUID()}@example.com`]
  const context = await member(phone, { email })
  const page = await openIn(context, '/settings/language')
  const main = page.getByRole('main')
  const other = await openIn(await member(desk, { email }), '/settings/account')

  // Another language reloads the page.
  await Promise.all([page.waitForEvent('load'), main.getByRole('button', { name: 'Français' }).tap()])
  await main.getByRole('heading', { name: 'Langue' }).waitFor()
  await page.goto('/settings/account')
  const form = main.locator('form')
  const [old, first, again] = ['Mot de passe actuel', 'Mot de passe', 'Confirmer le mot de passe'].map((label) => form.first().getByLabel(label, { exact: true }))
  await old.fill('guess')
  await first.fill(newPassword)
  await again.fill(newPassword)
  await again.press('Enter')
  await main.getByText('Le mot de passe actuel est incorrect.').waitFor()
  expect([await old.getAttribute('aria-invalid'), await first.inputValue()]).toEqual(['true', newPassword])
  await old.fill(password)
  await old.press('Enter')
  await page.waitForURL(/\/settings$/)

  // After the password was changed, the other browser has to sign in again.
  await other.reload()
  await other.getByRole('dialog').getByLabel('Password').waitFor()

  await page.goto('/settings/account')
  const apply = form.last().getByRole('button', { name: 'Appliquer' })
  await form.last().getByLabel('Courriel').fill(email.toUpperCase())
  expect(await apply.isDisabled()).toBe(true)
  await form.last().getByLabel('Courriel').fill(newEmail)
  await form.last().getByLabel('Mot de passe actuel').fill(newPassword)
  await apply.tap()
  await page.getByText('Votre adresse courriel a été changée.').waitFor()

  await page.goto('/settings/advanced')
  await main.getByRole('button', { name: 'Supprimer mes données et mon compte' }).tap()
  await page.getByRole('dialog').getByRole('button', { name: 'Supprimer mes données et mon compte' }).tap()
  await page.waitForURL(/\/$/)
  await main.getByRole('button', { name: 'Se connecter' }).tap()
  await signIn(page, newEmail, newPassword)
  await page.getByText('Heureux de vous revoir. Votre compte ne sera pas supprimé.').waitFor()
})

test('a guest can turn on the advanced features, and is asked to sign in before deleting an account', async () => {
  const page = await openIn(await person(phone), '/settings')
  await page.getByRole('main').getByText('Advanced').tap()
  await page.getByRole('button', { name: 'Enable Advanced Features' }).tap()
  await page.getByRole('button', { name: 'OK' }).tap()
  await page.getByRole('button', { name: 'Debug Screen' }).tap()
  await page.getByText('For debugging purpose only').waitFor()
  await page.getByRole('button', { name: 'Close' }).last().tap()
  await page.getByRole('button', { name: 'Delete All Data & Account' }).tap()
  await page.getByRole('dialog', { name: 'Sign In' }).waitFor()
})
