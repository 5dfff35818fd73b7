import { expect, test } from 'vitest'
import { asker, member, newAccount, openIn, phone } from './browser'

test('a business is linked to accounting, sends its invoices there, sees its members as employees, and ends the link', async () => {
  const email = await newAccount('maya')
  const ask = await asker(email)
  await ask('PUT', 'showroomsettings', { name: 'Roy Painting' })
  await ask('POST', 'project', { typeId: 1, items: [{ customName: 'Deck board', customQuantity: 3, customPrice: 20 }] })
    .then(({ id }) => ask('POST', 'share', { action: 1, id }))
  const page = await openIn(await member(phone, { email }), '/settings/quickbooks')
  const press = (name: string) => page.getByRole('button', { name, exact: true }).tap()

  await page.getByRole('heading', { name: 'QuickBooks isn\'t connected' }).waitFor()
  await press('Connect to QuickBooks')
  await press('Connect the account')
  await page.getByRole('heading', { name: 'Connected' }).waitFor()
  await press('Sync with QuickBooks')
  await page.getByText('Sync successfully started.').waitFor()
  await press('OK')
  await page.getByText('To QuickBooks').waitFor()
  expect(await page.evaluate(() => localStorage['ls.QuickBooks-code'])).toBe('"trial"')

  // A draft that is sent to accounting can't be changed any more, but it stays a draft: the client hasn't got it.
  const draft = await ask('POST', 'project', { typeId: 1, items: [{ customName: 'Rail', customQuantity: 1, customPrice: 20 }] })
  await page.goto(`/invoice/${draft.id}`)
  await page.getByRole('button', { name: 'More' }).first().tap()
  await page.getByRole('menuitem', { name: 'Sync with QuickBooks' }).tap()
  await page.getByText('To QuickBooks').waitFor()
  await page.getByRole('button', { name: 'Draft', exact: true }).waitFor()
  expect(await ask('GET', `project/${draft.id}`)).toMatchObject({ status: 0, isFrozen: true })

  await page.goto('/settings/quickbooks')
  await press('Link Employees')
  const row = page.getByRole('dialog', { name: 'Link Employees' }).getByRole('listitem').getByRole('button')
  await row.getByText('Not Linked').tap()
  await page.getByRole('combobox').selectOption({ index: 1 })
  await press('Save')
  await row.locator('i').waitFor()
  await page.getByRole('dialog').getByRole('button', { name: 'Close' }).last().tap()

  await press('Unlink')
  await page.getByRole('heading', { name: 'QuickBooks isn\'t connected' }).waitFor()
  expect(await page.evaluate(() => localStorage['ls.QuickBooks-code'])).toBe('""')
})
