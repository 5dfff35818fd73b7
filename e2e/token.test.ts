import { expect, test } from 'vitest'
import { member, openIn, password } from './browser'

test('an expired access token is renewed without asking the user to sign in', async () => {
  const context = await member(undefined, { Token: 'expired' })
  const renewals: number[] = []
  context.on('response', (response) => {
    if (response.url().endsWith('/Token') && response.request().method() === 'POST') renewals.push(response.status())
  })
  const page = await openIn(context)
  await page.waitForFunction(() => localStorage['ls.Token'] !== '"expired"')
  await page.waitForLoadState('networkidle')
  expect(renewals).toEqual([200])
  expect(await page.getByRole('dialog').count()).toBe(0)
})

test('a user whose sign-in has ended is asked to sign in, once for all tabs', async () => {
  const context = await member(undefined, { Token: 'expired', RefreshToken: 'revoked' })
  const [page, other] = [await openIn(context), await openIn(context)]
  const prompt = { name: 'Sign In' }
  await other.getByRole('dialog', prompt).waitFor()
  const dialog = page.getByRole('dialog', prompt)
  await dialog.getByLabel('Password').fill(password)
  await dialog.getByLabel('Password').press('Enter')
  await dialog.waitFor({ state: 'detached' })

  await other.getByRole('dialog', prompt).getByRole('button', { name: 'Close' }).click()
  const answer = other.waitForResponse((response) => response.url().endsWith('/focus') && response.ok())
  await other.getByRole('button', { name: /^Focus/ }).click()
  await answer
  expect(await other.getByRole('dialog', prompt).count()).toBe(0)
})
