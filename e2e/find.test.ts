import { expect, test } from 'vitest'
import { asker, desk, member, newAccount, open, openIn, phone } from './browser'

/** Adds a business to the public directory. */
async function listed(name: string, trade: number) {
  const ask = await asker(await newAccount('shop'))
  await ask('PUT', 'showroomsettings', { name, city: 'New York', latitude: 40.71, longitude: -74, published: true, publishedOnDirectory: true })
  await ask('POST', 'offeredservice', { id: trade })
}

test('a visitor finds a business by name and trade, opens its page and comes back to the same results', async () => {
  const word = crypto.randomUUID().slice(0, 8)
  for (const [name, trade] of [['Decks', 4], ['Paint', 3]] as const) await listed(`${name} ${word}`, trade)
  const page = await open('/find/near-me/painter?industryIds=3', phone)
  await page.getByText('Filter: Painter').waitFor()
  const search = page.getByRole('searchbox', { name: 'Search a store or business...' })
  await search.fill(word)
  await expect.poll(() => page.getByRole('listitem').filter({ hasText: word }).count()).toBe(1)
  await page.getByRole('button', { name: 'Filter' }).tap()
  await page.getByRole('checkbox', { name: 'Decks and patios' }).tap()
  await page.getByRole('button', { name: 'Filter' }).tap()
  await expect.poll(() => page.getByRole('listitem').filter({ hasText: word }).count()).toBe(2)

  await page.getByRole('link', { name: `Decks ${word}` }).tap()
  await page.getByRole('heading', { name: `Decks ${word}` }).waitFor()
  await page.getByRole('button', { name: 'Back' }).tap()
  await page.getByText('Filter: Painter, Decks and patios').waitFor()
  expect(await search.inputValue()).toBe(word)
})

test('a link to a later page of the directory works, also after the visitor\'s location is known', async () => {
  const page = await open('/find/near-me?skip=1&take=2')
  await page.getByText(/^\d+\smi$/).first().waitFor()
  const rows = page.getByRole('main').getByRole('listitem')
  expect(await rows.count()).toBe(2)
  await page.getByRole('link', { name: 'Load more' }).click()
  await expect.poll(() => rows.count()).toBeGreaterThan(2)
})

test('favourites are added from the directory, sorted and removed', async () => {
  const word = crypto.randomUUID().slice(0, 8)
  await listed(`Paint ${word}`, 3)
  const page = await openIn(await member(desk), '/find/near-me')
  await page.getByRole('button', { name: 'Add to favorites: Hardware Corner' }).click()
  await page.getByText('Favorite Added').waitFor()
  await page.getByRole('tab', { name: 'Favorites' }).click()
  await page.getByRole('button', { name: 'Add', exact: true }).click()
  const dialog = page.getByRole('dialog')
  await dialog.getByRole('button', { name: 'Filter' }).click()
  await dialog.getByRole('checkbox', { name: 'Painter' }).check()
  await dialog.getByRole('button', { name: 'Close' }).last().click()
  await dialog.getByRole('searchbox').fill(word)
  await dialog.getByRole('button', { name: `Paint ${word}` }).click()

  const up = page.getByRole('button', { name: `Up Paint ${word}` })
  await up.click()
  const rows = page.getByRole('main').getByRole('listitem')
  await expect.poll(() => rows.allInnerTexts()).toEqual([`Paint ${word}`, 'Hardware Corner'])
  await expect.poll(() => page.getByRole('button', { name: `Down Paint ${word}` }).evaluate((arrow) => arrow === document.activeElement)).toBe(true)
  await page.getByRole('button', { name: 'Manual' }).click()
  await page.getByRole('button', { name: 'Remove Hardware Corner' }).click()
  await page.getByRole('dialog').getByRole('button', { name: 'Delete' }).click()
  await expect.poll(() => rows.count()).toBe(1)
  await page.reload()
  await page.getByRole('button', { name: 'Manual', pressed: true }).waitFor()
})
