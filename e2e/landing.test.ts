import { expect, test } from 'vitest'
import { desk, member, open, openIn, password, phone } from './browser'

test.each([['desk', desk], ['phone', phone]])('a visitor creates an account on the page of an advertisement, on a %s', async (_, size) => {
  const page = await open('/bestapp/roofers?utm_source=ad', size)
  await page.getByRole('heading', { name: 'Bildora for your home service business' }).waitFor()
  const create = page.getByRole('button', { name: 'Create' })
  expect((await create.boundingBox())!.y).toBeLessThan(600)
  await page.getByLabel('Email').fill(`ann.${crypto.randomUUID()}@example.com`)
  await page.getByLabel('Password').fill('short')
  await create.click()
  await page.getByText('Use at least 8 characters.').waitFor()
  await page.getByLabel('Password').fill(password)
  await page.getByLabel('Password').press('Enter')
  await page.waitForURL(/\/(\?|$)/)
  // Then a dialog asks for the description of the business.
  await page.getByRole('dialog').waitFor()
})

test('a user with an account is redirected from an advertisement to the home screen, and one step back skips both', async () => {
  const page = await openIn(await member(), '/clients')
  await page.goto('/bestapp/roofers')
  await page.waitForURL(/\/$/)
  await page.goBack()
  await page.waitForURL('/clients')
})
