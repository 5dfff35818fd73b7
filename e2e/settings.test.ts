import { expect, test } from 'vitest'
import { asker, desk, inPocket, member, newAccount, openIn, phone } from './browser'

test('the first business is created in the settings, a second one after a confirmation; another tab keeps the first one', async () => {
  const email = await newAccount()
  const context = await member(phone, { email })
  const page = await openIn(context, '/settings/business')
  const dialog = page.getByRole('dialog')
  const describe = async (button: string, name: string) => {
    await page.getByRole('main').getByRole('button', { name: button, exact: true }).click()
    if (button === 'Add') await dialog.filter({ hasText: 'Kilbride & Roy' }).getByRole('button', { name: 'Create' }).click()
    await dialog.getByRole('button', { name: 'Save' }).click()
    await dialog.getByRole('button', { name: 'OK' }).press('Enter')
    // A refused save leads to the wrong field.
    await page.locator('[aria-invalid=true]:focus').fill(name)
    await dialog.getByRole('button', { name: 'Save' }).click()
    // The dialog for the next step has the focus, so that screen readers announce its title.
    await page.locator('[role=dialog]:focus').waitFor()
    await dialog.getByRole('button', { name: 'Skip' }).click()
    await page.getByRole('main').getByRole('button', { name }).waitFor()
  }
  await describe('Create', 'Kilbride & Roy')
  const other = await openIn(context, '/settings/business')
  await describe('Add', 'Harbour Roofs')

  await page.getByRole('button', { name: 'Harbour Roofs' }).click()
  await dialog.getByRole('button', { name: 'Activate' }).click()
  await page.locator('[aria-current=true]').filter({ hasText: 'Harbour Roofs' }).waitFor()
  await other.reload()
  await other.locator('[aria-current=true]').filter({ hasText: 'Kilbride & Roy' }).waitFor()
})

test('two tabs change the same taxes, and both changes are kept; a failed save loses and repeats nothing, and leaving asks first', async () => {
  const email = await newAccount()
  const ask = await asker(email)
  await ask('PUT', 'tax', { markup: 10, details: [{ enable: true, name: 'GST', rate: 5 }] })
  const context = await member(desk, { email })
  const [one, two] = [await openIn(context, '/settings/tax'), await openIn(context, '/settings/tax')]
  const save = (page: typeof one) => page.getByRole('button', { name: 'Save' }).first()
  await one.getByLabel('Markup').first().fill('12')
  await one.getByLabel('Name').first().fill('TPS')
  await two.getByLabel('Rate, %').fill('6')
  await save(one).click()
  await one.waitForURL(/settings$/)

  await context.route('**/api/tax', (route) => route.fulfill({ status: 500, json: { errorMsg: 'Busy' } }))
  await save(two).click()
  await two.getByRole('dialog').getByText('Busy').waitFor()
  await two.getByRole('dialog').getByRole('button').last().click()
  await two.getByRole('button', { name: 'Back' }).first().click()
  await two.getByRole('button', { name: 'Stay' }).click()
  await context.unroute('**/api/tax')

  await two.getByRole('button', { name: 'Add Tax' }).click()
  await two.getByRole('textbox', { name: 'Name' }).last().fill('QST')
  await context.route('**/api/tax', async (route) => {
    const isStored = route.request().method() === 'PUT'
    if (isStored) await route.fetch()
    await (isStored ? route.abort() : route.continue())
  })
  await save(two).click()
  await two.getByRole('dialog').getByRole('button').last().click()
  await context.unroute('**/api/tax')
  await save(two).click()
  await two.waitForURL(/settings$/)
  expect(await ask('GET', 'tax')).toMatchObject({ markup: 12, details: [{ name: 'TPS', rate: 6 }, { name: 'QST' }] })

  await one.goto('/settings/tax')
  await one.getByLabel('Name').first().fill('GST')
  await inPocket(one, () => ask('PUT', 'tax', { markup: 15, details: [{ enable: true, name: 'TPS', rate: 7 }, { enable: true, name: 'QST' }] }))
  await expect.poll(() => one.getByLabel('Markup').first().inputValue()).toBe('15')
  await save(one).click()
  await one.waitForURL(/settings$/)
  expect(await ask('GET', 'tax')).toMatchObject({ details: [{ name: 'GST', rate: 7 }, { name: 'QST' }] })

  await context.route('**/api/tax', (route) => route.abort())
  await two.goto('/settings/tax')
  await two.getByRole('button', { name: 'Retry' }).waitFor()
  expect(await two.getByRole('button', { name: 'Save' }).count()).toBe(0)
})

test('a double click turns the calendar feed on, and not off again', async () => {
  const page = await openIn(await member(), '/settings/calendar')
  await page.getByRole('button', { name: 'Enable' }).click({ clickCount: 2, delay: 100 })
  await page.reload()
  await page.getByRole('button', { name: 'Disable' }).waitFor()
})
