import { expect, test } from 'vitest'
import { open } from './browser'

test('a visitor sees the home screen in the language of the address', async () => {
  const page = await open('/')
  await page.getByRole('heading', { name: 'Dashboard' }).waitFor()
  expect(await page.title()).toMatch(/ - Bildora$/)

  const french = await open('/fr/')
  await french.getByRole('heading', { name: 'Tableau de bord' }).waitFor()
})
