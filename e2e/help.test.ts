import { expect, test } from 'vitest'
import { asker, member, newAccount, open, openIn, phone } from './browser'

test('a question is sent in spite of a lost connection, and somebody else answers and votes', async () => {
  const asking = await openIn(await member(phone, { email: await newAccount('jonas') }), '/help')
  await asking.getByRole('tab', { name: 'Forum' }).click()
  await asking.getByRole('button', { name: 'Post Public Question' }).click()
  const name = `Two people, one invoice? ${crypto.randomUUID()}`
  await asking.getByLabel('Question').fill(name)
  await asking.getByLabel('Details').fill('The son pays.')
  // The server saves the question, but the response is lost.
  await asking.route('**/question?*', async (route) => {
    await route.fetch()
    await route.abort()
  }, { times: 1 })
  await asking.getByRole('button', { name: 'Publish' }).click()
  await asking.getByRole('dialog').getByRole('button', { name: 'OK' }).click()
  await asking.getByRole('button', { name: 'Publish' }).click()
  await asking.getByRole('link', { name }).click()
  await asking.getByText('The son pays.').waitFor()

  const answering = await openIn(await member(), new URL(asking.url()).pathname)
  await answering.getByRole('button', { name: 'Vote up' }).click()
  await answering.getByRole('button', { name: 'Write your answer' }).click()
  await answering.getByLabel('Add answer').fill('Type **both** addresses.')
  // Text that wasn't sent is still there after a reload.
  await answering.reload()
  await answering.getByRole('button', { name: 'Write your answer' }).click()
  await answering.getByRole('button', { name: 'Add', exact: true }).click()
  await answering.getByText('Type both addresses.').waitFor()
  await answering.getByRole('button', { name: 'Vote down' }).first().click()
  await answering.locator('main').getByText('−1').waitFor()

  await asking.reload()
  await asking.getByText('Type both addresses.').waitFor()
  await asking.getByRole('button', { name: 'Vote up' }).first().click()
  await asking.locator('main').getByText('0').first().waitFor()
  await asking.getByRole('button', { name: 'Back' }).click()
  await asking.getByRole('searchbox').fill(name)
  await expect.poll(() => asking.getByRole('link', { name }).count()).toBe(1)
})

test('all pages of the manual can be read one after the other', async () => {
  const page = await open('/help')
  const contents = page.getByRole('navigation', { name: 'Guide' }).getByRole('link')
  await contents.first().waitFor()
  const titles = await contents.allInnerTexts()
  await contents.first().click()
  for (const title of titles) {
    await page.getByRole('heading', { level: 1, name: title }).waitFor()
    await page.locator('main .formatted-text > *').first().waitFor()
    if (title !== titles.at(-1)) await page.locator('main nav').getByRole('link').last().click()
  }
  expect(await page.locator('main nav').getByRole('link').allInnerTexts()).toEqual([titles.at(-2)])
})

test('a closed help bubble doesn\'t come back, and one links to the payment settings until the business accepts cards', async () => {
  const email = await newAccount()
  const ask = await asker(email)
  const page = await openIn(await member(undefined, { email }), '/invoices')
  const bubble = page.getByText('Send invoices by SMS')
  await bubble.waitFor()
  await page.getByRole('tab', { name: 'Filter' }).click()
  await bubble.waitFor({ state: 'detached' })
  await page.getByRole('tab', { name: 'All' }).click()
  await page.getByRole('button', { name: 'Enable Credit Card Payments' }).click()
  await page.waitForURL(/settings\/payment/)
  // A payment account was linked in another window.
  await ask('PUT', 'showroomsettings', { name: 'Roy', merchantId: 'R0Y' })
  await Promise.all([page.waitForResponse(/showroomsettings/), page.goto('/settings/payment')])
  await page.waitForFunction(() => localStorage.getItem('ls.help-bubble-cc-payment-enabled'))
  await page.goto('/invoices')
  await bubble.waitFor()
  expect(await page.getByRole('button', { name: 'Enable Credit Card Payments' }).count()).toBe(0)
  await page.getByRole('complementary').filter({ has: bubble }).getByRole('button', { name: 'Close' }).click()
  await page.getByRole('tab', { name: 'Focused' }).click()
  expect(await bubble.count()).toBe(0)
  await page.goto('/clients')
  await page.getByText('Keep the information of all your clients here.').waitFor()
  await page.goto('/invoices')
  await page.getByRole('tab', { name: 'Focused' }).waitFor()
  expect(await bubble.count()).toBe(0)
})
