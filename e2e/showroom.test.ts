import { readFileSync } from 'node:fs'
import type { FrameLocator, Page } from 'playwright'
import { expect, test } from 'vitest'
import { asker, desk, mailsTo, member, newAccount, open, openIn, phone, url } from './browser'

const photo = readFileSync(new URL('../docs/home.png', import.meta.url))

/** Fills in the contact form and sends it. */
async function write(page: Page | FrameLocator, name: string) {
  await page.getByLabel(/^Name/).fill(name)
  await page.getByLabel('Email').fill('dora@example.com')
  await page.getByLabel('Phone').fill('613 555-0142')
  await page.getByLabel('How can we help you?').fill('The deck needs new boards.')
  await page.getByRole('button', { name: 'Send', exact: true }).tap()
  await page.getByText('OK', { exact: true }).tap()
}

test('the page of a business is created, published and found; its contact form creates a lead, also on another website', async () => {
  const word = crypto.randomUUID().slice(0, 8)
  const email = await newAccount('deck')
  const ask = await asker(email)
  const { id } = await ask('PUT', 'showroomsettings', { name: `Decks ${word}`, email, city: 'New York', latitude: 40.71, longitude: -74 })
  const owner = await openIn(await member(desk, { email }), `/showroom/${id}`)
  const dialog = owner.getByRole('dialog')

  await owner.getByRole('button', { name: 'Edit About' }).click()
  await owner.getByRole('textbox', { name: 'About' }).fill('Decks that **last**.')
  await owner.getByRole('button', { name: 'Save' }).click()
  await owner.getByRole('strong').filter({ hasText: 'last' }).waitFor()
  await owner.getByRole('button', { name: 'Add Portfolio' }).click()
  await dialog.getByLabel('Name').fill('Harbour Road')
  await dialog.getByRole('button', { name: 'Save' }).click()
  await owner.getByRole('button', { name: '+ Image' }).click()
  await owner.locator('.photos input').setInputFiles({ name: 'deck.png', mimeType: 'image/png', buffer: photo })
  await dialog.getByRole('button', { name: 'Add (1)' }).click()
  await owner.getByRole('button', { name: 'More, Harbour Road, 1' }).waitFor()
  for (const place of ['emails', 'directory']) await owner.getByRole('group', { name: new RegExp(place) }).getByRole('button', { name: 'Published' }).click()
  await owner.getByRole('button', { name: 'Share, Harbour Road' }).waitFor()

  const visitor = await open('/find/near-me', phone)
  await visitor.getByRole('searchbox', { name: 'Search a store or business...' }).fill(word)
  await visitor.getByRole('link', { name: `Decks ${word}` }).tap()
  await visitor.getByRole('button', { name: 'Harbour Road, 1' }).waitFor()
  await visitor.getByRole('button', { name: 'Contact us' }).tap()
  await write(visitor, 'Dora Lind')
  await visitor.getByRole('button', { name: 'Contact us' }).waitFor()

  await owner.goto('/settings/leads')
  const [, form, business] = /form="(\w+)" business="(\d+)"/.exec(await owner.getByText('[bildora').innerText())!
  // On another website, the form can't use what the browser stores for Bildora.
  const website = await open(`${url.replace('localhost', '127.0.0.1')}/policy`, phone)
  await website.setContent(`<iframe src="${url}/form-emb/${form}?businessId=${business}" width="380" height="800"></iframe>`)
  const framed = website.frameLocator('iframe')
  await write(framed, 'Eli Roy')
  await framed.getByRole('status').getByText('Thank you!').waitFor()

  await expect.poll(() => mailsTo(email).length).toBe(2)
  await owner.goto('/leads')
  await owner.getByRole('link', { name: /Contact request/ }).first().click()
  await owner.getByText('Eli Roy').first().waitFor()
  await owner.getByText('613 555-0142').first().waitFor()
  await owner.getByText('The deck needs new boards.').waitFor()
})
