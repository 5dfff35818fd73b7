import type { Page, Route } from 'playwright'
import { expect, test } from 'vitest'
import { asker, member, newAccount, openIn } from './browser'

const save = (page: Page) => page.getByRole('button', { name: 'Save' }).click()
const name = (page: Page) => page.getByLabel('Client Name')
const phone = (page: Page) => page.getByLabel('Phone', { exact: true })
const writes = (page: Page, answer: (route: Route) => unknown) =>
  page.route('**/vostrand/api/client/*', (route) => (route.request().method() === 'PUT' ? answer(route) : route.fallback()))

async function newClient(page: Page, called: string) {
  await page.getByRole('button', { name: 'New Client' }).click()
  await page.waitForURL(/\/client\/\d+/)
  await name(page).fill(called)
  await save(page)
  await page.getByRole('link', { name: called }).click()
  await phone(page).waitFor()
  return new URL(page.url()).pathname
}

test('typed text is kept after a refresh, a change in another tab and a failed save, and going back asks first', async () => {
  const context = await member()
  const [page, other] = [await openIn(context, '/clients'), await openIn(context)]
  const address = await newClient(page, 'Zoé Neuve')

  // A refresh keeps unsaved text. A second tab only saves the field that was changed there.
  await phone(page).fill('613 555 0100')
  await page.evaluate(() => window.dispatchEvent(new Event('online')))
  await other.goto(address)
  await name(other).fill('Zoé Neuville')
  await save(other)
  await other.waitForURL('**/clients')

  // If saving fails, the page says why and keeps the text. Going back asks first.
  await writes(page, (route) => route.fulfill({ status: 500, json: { errorMsg: 'The disk is full.' } }))
  await save(page)
  await page.getByText('The disk is full.').waitFor()
  await page.getByRole('button', { name: 'OK' }).click()
  await page.getByRole('button', { name: 'Back' }).click()
  await page.getByRole('button', { name: 'Stay' }).click()
  expect(await phone(page).inputValue()).toBe('613 555 0100')

  await page.unroute('**/vostrand/api/client/*')
  await save(page)
  await page.waitForURL('**/clients')
  await page.goto(address)
  expect([await name(page).inputValue(), await phone(page).inputValue()]).toEqual(['Zoé Neuville', '613 555 0100'])
})

test('a new record appears once in the list, also if it is reloaded at once or saved twice', async () => {
  const context = await member()
  const page = await openIn(context, '/client')
  await page.waitForURL(/\/client\/\d+/)
  await page.reload()
  await name(page).fill('Once Only')
  await writes(page, (route) => setTimeout(() => route.continue(), 1000))
  await page.getByRole('button', { name: 'Save' }).dblclick()
  await page.getByRole('link', { name: 'Once Only' }).waitFor()
  expect(await page.getByRole('listitem').filter({ hasText: 'Once Only' }).count()).toBe(1)
})

test('going back to a long list scrolls to the opened row, with its current data', async () => {
  const context = await member()
  const page = await openIn(context, '/clients')
  await page.evaluate(async () => {
    const token = JSON.parse(localStorage['ls.Token'])
    const headers = { 'Authorization': `Bearer ${token}`, 'Content-Type': 'application/json' }
    for (let n = 1; n <= 320; n++) {
      await fetch('/vostrand/api/client', { method: 'POST', headers, body: JSON.stringify({ name: `Client ${String(n).padStart(3, '0')}` }) })
    }
  })
  await page.reload()
  for (const _ of [1, 2, 3]) await page.getByRole('button', { name: 'Load more' }).click()
  const row = page.getByRole('link', { name: 'Client 251' })
  // The list only draws the rows near the visible ones, so this scrolls up until the row appears.
  await expect.poll(async () => {
    await page.mouse.wheel(0, -500)
    return row.isVisible()
  }).toBe(true)
  await row.scrollIntoViewIfNeeded()
  const before = await row.boundingBox()
  await row.click()
  await name(page).fill('Client 251b')
  await save(page)
  await page.getByRole('link', { name: 'Client 251b' }).waitFor()
  expect(Math.abs((await row.boundingBox())!.y - before!.y)).toBeLessThan(60)
  // The number of drawn rows is limited, so that each key press can redraw them quickly.
  expect(await page.getByRole('listitem').count()).toBeLessThan(270)
})

test('a dialog only saves the fields that were changed in it', async () => {
  const email = await newAccount()
  const ask = await asker(email)
  const page = await openIn(await member(undefined, { email }))
  const dialog = page.getByRole('dialog')
  const name = dialog.getByLabel('Name', { exact: true })
  const cases = [
    { tab: 'bank-accounts', kind: 'transactionaccounts', record: { name: 'Bank' }, change: { openingBalance: 120 } },
    { tab: 'contracts', kind: 'contract', record: { name: 'Roofs', contract: 'Thirty days.' }, change: { contract: 'Ten days.' } },
  ]
  for (const { tab, kind, record, change } of cases) {
    const { id } = await ask('POST', kind, record)
    await page.goto(`/settings/${tab}`)
    await page.getByText(record.name, { exact: true }).click()
    await name.waitFor()
    await ask('PUT', `${kind}/${id}?modified=${Object.keys(change)}`, change)
    await name.fill('Renamed')
    await dialog.getByRole('button', { name: 'Save' }).click()
    await dialog.waitFor({ state: 'detached' })
    expect(await ask('GET', `${kind}/${id}`)).toMatchObject({ name: 'Renamed', ...change })
  }
})
