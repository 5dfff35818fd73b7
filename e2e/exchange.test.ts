import { readFileSync } from 'node:fs'
import { expect, test } from 'vitest'
import { asker, desk, member, newAccount, openIn, phone } from './browser'

const titles = ['Code client', 'Nom', 'Adresse', 'Ville', 'Téléphone', 'Courriel']
const columns = ['UniqueId', 'Nom', 'Adresse', 'Ville', 'Téléphone', 'Courriel']
const line = (_: unknown, i: number) => [`C-${i}`, `Élodie Gagné ${i}`, `${i}, rue des Érables; bureau 2`, 'Québec', `418 555-${i}`, `client${i}@example.com`]
const listOf = (lines: string[][]) => ({
  name: 'clients.csv', mimeType: 'text/csv',
  buffer: Buffer.from([titles, ...lines].map((cells) => cells.map((cell) => (cell.includes(';') ? `"${cell}"` : cell)).join(';')).join('\r\n'), 'latin1'),
})

test('ten thousand clients are imported from a French spreadsheet, exported, corrected and imported again', async () => {
  const email = await newAccount()
  const ask = await asker(email)
  const page = await openIn(await member(phone, { email, Lang: 'fr' }), '/settings/export')
  const dialog = page.getByRole('dialog')
  const button = (name: string) => page.getByRole('button', { name, exact: true })
  async function choose(file: Parameters<typeof page.setInputFiles>[1]) {
    const [chooser] = await Promise.all([page.waitForEvent('filechooser'), button('Ajouter').click()])
    await chooser.setFiles(file as ReturnType<typeof listOf>)
    await dialog.getByLabel('Type').selectOption('Liste de clients')
  }
  async function match(names: string[]) {
    for (const [i, name] of names.entries()) await dialog.getByRole('listitem').nth(i).getByRole('combobox').selectOption(name)
  }
  const importAll = async () => {
    await button('Importer').click()
    await dialog.waitFor({ state: 'detached', timeout: 60_000 })
    await page.getByText(/^Lignes importées : 10\s000$/).waitFor()
  }
  const found = async (filter: string) => (await ask('GET', `clients?filter=${encodeURIComponent(filter)}`)).found

  const lines = Array.from({ length: 10_000 }, line)
  await choose(listOf([...lines.slice(0, 5000), ['C-5000', 'half'], ...lines.slice(5001)]))
  expect(await button('Importer').isEnabled()).toBe(false)
  await match(columns)
  await button('Importer').click()
  await page.getByText(/^La ligne 5\s002 ne peut pas être lue : elle a 2 colonnes, les autres en ont 6. Rien n’a été importé.$/).waitFor()
  // The chosen columns are kept after an error.
  await button('Fermer').last().click()
  expect(await dialog.getByRole('combobox', { name: 'Ville' }).inputValue()).toBe('19')
  await button('Annuler').click()
  await button('Quitter').click()
  expect((await ask('GET', 'clients')).all.total).toBe(0)

  await choose(listOf(lines))
  await match(columns)
  await importAll()
  // A file that was imported opens with the columns that were chosen.
  await page.setViewportSize(desk.viewport)
  await page.getByRole('button', { name: 'clients.csv', exact: true }).first().click()
  await importAll()
  const [download] = await Promise.all([page.waitForEvent('download'), button('Télécharger les clients').click()])
  const list = readFileSync(await download.path(), 'utf8')
  await choose({ name: 'corrected.csv', mimeType: 'text/csv', buffer: Buffer.from(list.replace('418 555-77;', '418 555-0077;')) })
  await match(['UniqueId', 'Nom', 'Adresse', 'Adresse, ligne 2', 'Ville', 'Province ou État', 'Country', 'Code postal', 'Téléphone'])
  await importAll()
  expect((await ask('GET', 'clients')).all.total).toBe(10_000)
  expect((await found('client77@')).items).toMatchObject([{ name: 'Élodie Gagné 77', addressLine1: '77, rue des Érables; bureau 2', tel1: '418 555-0077' }])
})
