import { expect, test } from 'vitest'
import { member, open, openIn, phone } from './browser'

const focusButton = { name: /^Focus/ }

test('a guest creates an account from the attention list in the app bar', async () => {
  const page = await open('/', phone)
  await page.getByRole('heading').first().waitFor()
  await page.getByRole('button', focusButton).tap()
  await page.getByRole('dialog', { name: 'Focus' }).getByRole('button', { name: 'Welcome to Bildora' }).tap()
  await page.getByRole('dialog', { name: 'Create an Account' }).waitFor()
  expect(await page.getByRole('dialog').count()).toBe(1)
})

test('a user opens the attention list in the app bar and on its page, and it is refreshed when the connection is back', async () => {
  const items = [{ focusType: 'guide', title: 'Read the guide', msg: 'How to send an estimate', action: 'url:focus' }]
  const context = await member()
  await context.route('**/api/focus', (route) => (route.request().method() === 'GET' ? route.fulfill({ json: { items } }) : route.continue()))
  const page = await openIn(context)
  const button = page.getByRole('button', focusButton)
  const panel = page.getByRole('dialog', { name: 'Focus' })
  const isFocused = () => button.evaluate((element) => element === document.activeElement)

  await page.getByRole('heading').first().waitFor()
  await button.press('Enter')
  await panel.getByText('How to send an estimate').waitFor()
  expect(await panel.evaluate((element) => element.contains(document.activeElement))).toBe(true)
  await page.keyboard.press('Escape')
  await panel.waitFor({ state: 'detached' })
  expect(await isFocused()).toBe(true)

  await button.click()
  await panel.getByRole('button', { name: 'Read the guide' }).click()
  await page.waitForURL('/focus')
  await panel.waitFor({ state: 'detached' })
  await page.getByRole('main').getByText('Read the guide').waitFor()

  await context.setOffline(true)
  items.push({ ...items[0], title: 'Say what you think' }, { ...items[0], title: 'Read the news', action: 'url:nowhere' })
  await context.setOffline(false)
  await page.getByRole('main').getByText('Say what you think').waitFor()
  expect(await page.getByText('Read the news').count()).toBe(0)
})

test('a visitor chooses their place of work on the map', async () => {
  const page = await open()
  await page.getByRole('heading').first().waitFor()
  await page.waitForFunction(() => localStorage['ls.locationName'])
  await page.getByRole('button', focusButton).click()
  await page.getByRole('tab', { name: 'Map' }).click()
  const map = page.getByRole('tabpanel', { name: 'Map' })
  await map.getByPlaceholder('Search a location...').fill('Boston')
  await map.getByText('Boston, M').click()
  await map.getByRole('button', { name: 'Select' }).click()
  await map.waitFor({ state: 'detached' })
  await page.waitForFunction(() => localStorage['ls.locationName'].includes('Boston'))
})
