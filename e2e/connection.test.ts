import { expect, test } from 'vitest'
import { newAccount, open, openIn, password, person, phone } from './browser'

test('without a connection the page says so and keeps what was typed; it goes out when the connection is back', async () => {
  const email = await newAccount()
  const page = await open()
  await page.getByRole('banner').getByRole('button', { name: 'Sign In' }).click()
  const dialog = page.getByRole('dialog', { name: 'Sign In' })
  await dialog.getByLabel('Email').fill(email)
  await dialog.getByLabel('Password').fill(password)

  await page.context().setOffline(true)
  await dialog.getByLabel('Password').press('Enter')
  await dialog.getByText('No internet connection').waitFor()
  const toast = page.getByRole('status').filter({ hasText: 'No internet connection' })
  const close = toast.getByRole('button', { name: 'Close' }).locator('svg')
  await expect.poll(() => close.evaluate((icon: SVGSVGElement) => icon.getBBox().width)).toBeGreaterThan(0)

  await page.context().setOffline(false)
  await toast.waitFor({ state: 'detached' })
  await dialog.getByRole('button', { name: 'Sign In' }).click()
  await page.getByRole('navigation', { name: 'Menu' }).getByText(email).waitFor()
})

test('a page that did not come is not marked in the phone bar', async () => {
  const page = await open('/', phone)
  const clients = page.getByRole('link', { name: 'Clients' })
  await clients.waitFor()
  await page.getByRole('heading').first().waitFor()
  await page.context().setOffline(true)
  await clients.tap()
  await page.getByText('Unable to reach the server.').waitFor()
  await page.getByRole('button', { name: 'Cancel' }).tap()
  expect(await clients.getAttribute('aria-current')).toBeNull()
})

test('a screen that could not be fetched opens with the next try, the first one by itself', async () => {
  const context = await person()
  let refusals = 3
  await context.route('**/NotFoundScreen*', (route) => (refusals-- > 0 ? route.abort() : route.continue()))
  const page = await openIn(context, '/nowhere')
  await page.getByRole('heading', { name: 'Page not found' }).waitFor()
  await page.context().setOffline(true)
  await page.getByRole('navigation', { name: 'Menu' }).getByRole('link', { name: 'Dashboard' }).click()
  await page.getByText('Unable to reach the server.').waitFor()
  await page.getByRole('button', { name: 'Retry' }).click()
  await page.getByText('Unable to reach the server.').waitFor()
  await page.context().setOffline(false)
  await page.getByRole('button', { name: 'Retry' }).click()
  await page.waitForURL('/')
  await page.getByRole('heading').first().waitFor()
})

test('without a connection the map says so, and comes with it', async () => {
  const page = await open()
  await page.getByRole('heading').first().waitFor()
  await page.waitForLoadState('networkidle')
  await page.context().setOffline(true)
  await page.getByRole('button', { name: /^Focus/ }).click()
  await page.getByRole('tab', { name: 'Map' }).click()
  const panel = page.getByRole('tabpanel', { name: 'Map' })
  await panel.getByText('No internet connection').waitFor()
  await page.context().setOffline(false)
  await panel.getByRole('button', { name: 'Zoom in' }).waitFor()
})
