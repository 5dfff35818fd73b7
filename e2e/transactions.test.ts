import { expect, test } from 'vitest'
import { AccessRight } from '../model/accessRights'
import { asker, desk, member, newAccount, open, openIn, phone } from './browser'

/** Returns a photo of a receipt that lies on its side and is slanted. */
async function photo(rows: [string, string?][]) {
  const page = await open('/robots.txt', { viewport: { width: 620, height: 760 } })
  await page.setContent(`<body style="background: #776"><table style="width: 500px; margin: 180px 40px; padding: 16px; background: #fff; font: 22px monospace; rotate: 99deg">
    ${rows.map(([text, amount = '']) => `<tr><td>${text}<td style="text-align: right">${amount}`).join('')}</table>`)
  return page.screenshot({ type: 'jpeg' })
}

test('the photo of a receipt becomes an expense with taxes, account and category; an income pays an invoice', async () => {
  const email = await newAccount()
  const ask = await asker(email)
  await ask('PUT', 'tax', { details: [{ name: 'GST', rate: 5, enable: true }, { name: 'QST', rate: 9.975, enable: true }] })
  await ask('POST', 'expensecategories', { name: 'Materials' })
  const client = await ask('POST', 'client', { name: 'Adaeze Okafor' })
  const invoice = await ask('POST', 'project', { typeId: 1, clientId: client.id, name: 'Siding' })
  const job = await ask('POST', 'project', { typeId: 2, clientId: client.id, name: 'Prime the fence' })
  await ask('POST', `shoppingitem?projectId=${invoice.id}`, { customName: 'Boards', customQuantity: 1, customPrice: 1000 })
  const day = new Date(Date.now() - 40 * 864e5)
  const month = day.toLocaleDateString('en-US', { month: 'long', year: 'numeric' })
  const buffer = await photo([
    ['<b>Northside Hardware</b>'], [`${day.toLocaleDateString('en-CA')} 09:42`], ['Primer', '69.80'], ['Brush', '30.20'],
    ['SUBTOTAL', '100.00'], ['GST 5%', '5.00'], ['QST 9.975%', '9.98'], ['TOTAL', '$114.98'],
  ])

  const page = await openIn(await member(phone, { email }), '/transactions')
  await page.getByRole('button', { name: 'New Expense' }).click()
  const [chooser] = await Promise.all([page.waitForEvent('filechooser'), page.getByRole('button', { name: 'Scan Receipt' }).click()])
  await chooser.setFiles({ name: 'receipt.jpg', mimeType: 'image/jpeg', buffer })
  const question = page.getByRole('dialog')
  await question.getByText(day.toLocaleDateString('en-US', { month: 'short', day: '2-digit', year: 'numeric' })).waitFor({ timeout: 60_000 })
  await question.getByText('$114.98').waitFor()
  await question.getByRole('button', { name: 'Apply' }).click()
  const value = (label: string) => page.getByLabel(label, { exact: true }).inputValue()
  expect([await value('Name'), await value('Before Taxes'), await value('Amount')]).toEqual(['Northside Hardware', '$100.00', '$114.98'])

  await page.getByRole('button', { name: 'Account No Accounts' }).click()
  await page.getByRole('button', { name: 'Add', exact: true }).click()
  const select = page.getByRole('button', { name: 'Select', exact: true })
  await page.getByRole('dialog').getByLabel('Name').fill(' ')
  expect(await select.isDisabled()).toBe(true)
  await page.getByRole('dialog').getByLabel('Name').fill('Company card')
  await select.click()
  await page.getByRole('button', { name: 'Account Company card' }).waitFor()
  await page.getByLabel('Category').selectOption('Materials')
  await page.getByRole('button', { name: 'Project/Job No Projects' }).click()
  await page.getByRole('dialog').getByText('Prime the fence').click()
  // Only half of the receipt belongs to this expense.
  await page.getByLabel('Before Taxes').fill('50')
  await page.getByRole('button', { name: 'Save' }).click()
  const row = page.getByRole('link', { name: 'Northside Hardware' })
  await row.getByText('Materials').waitFor()
  await row.getByText('$57.49').waitFor()
  expect((await ask('GET', `expenses?projectId=${job.id}&excludeInvoiced=true`)).all.items).toMatchObject([{ value: 57.49 }])
  // The total of the month only has validated expenses.
  const total = page.getByText(`Total (${month}):$`)
  await total.getByText('$57.49').waitFor()
  await page.getByRole('button', { name: 'Validated, Northside Hardware' }).click()
  await total.getByText('$0.00').waitFor()
  await row.click()
  await page.getByRole('button', { name: 'Northside Hardware Image 1', exact: true }).waitFor()

  await page.goto('/transactions')
  await page.getByRole('tab', { name: 'Incomes' }).click()
  await page.getByRole('button', { name: 'New Income' }).click()
  await page.getByRole('button', { name: 'Invoice No Invoices' }).click()
  await page.getByRole('dialog').getByText('Siding').click()
  await page.getByRole('button', { name: 'Client Adaeze Okafor' }).waitFor()
  await page.getByLabel('Amount').fill('400')
  await page.getByRole('button', { name: 'Save' }).click()
  await page.getByRole('link', { name: 'Adaeze Okafor' }).getByText('Siding').waitFor()
  expect(await ask('GET', `project/${invoice.id}`)).toMatchObject({ paidAmount: 400 })
  expect(await page.getByRole('button', { name: 'Validated, Adaeze Okafor' }).isDisabled()).toBe(true)

  // The next income starts with the same invoice, of which 749.75 is still due.
  await page.getByRole('button', { name: 'New Income' }).click()
  await page.getByRole('button', { name: 'Invoice Siding' }).waitFor()
  await page.getByLabel('Amount').fill('800')
  await page.getByRole('button', { name: 'Save' }).click()
  await page.getByText('This is $50.25 more than the balance.').waitFor()
  await page.getByRole('button', { name: 'Cancel' }).click()
  await page.getByLabel('Amount').fill('749.75')
  await page.getByRole('button', { name: 'Save' }).click()
  await page.getByRole('link', { name: '$749.75' }).waitFor()
  // The bank shows the same payment. An income that belongs to an invoice counts only when it is validated.
  const { id } = await ask('POST', 'income', { amount: 749.75, type: 'debit', projectId: invoice.id })
  await page.goto(`/income/${id}`)
  await page.getByRole('button', { name: 'Save' }).click()
  const tooMuch = page.getByText('This is $749.75 more than the balance.')
  await tooMuch.waitFor()
  await page.getByRole('button', { name: 'Cancel' }).click()
  await page.goto('/transactions')
  await page.getByRole('button', { name: 'Validated', pressed: false }).click()
  await tooMuch.waitFor()
})

test('transactions of a linked bank are imported once, and validated by a tap', async () => {
  const email = await newAccount()
  await (await asker(email))('PUT', 'showroomsettings', { name: 'Kilbride & Roy' })
  const page = await openIn(await member(phone, { email }), '/settings/banking')
  await page.getByRole('button', { name: 'Connect' }).click()
  await page.getByRole('dialog').getByRole('button', { name: 'Connect' }).click()
  await page.getByRole('button', { name: 'Sync', exact: true }).click()
  await page.getByText('Sync Transactions').nth(1).waitFor()
  await page.goto('/transactions')
  const fuel = page.getByRole('button', { name: 'Validated, Mill Lane Fuel' })
  await Promise.all([page.waitForResponse((answer) => answer.request().method() === 'PUT'), fuel.first().click()])
  await page.reload()
  // After a reload, the page shows the list of the last visit until the new one has loaded.
  await expect.poll(() => fuel.evaluateAll((ticks) => ticks.map((tick) => tick.ariaPressed).sort().slice(-2))).toEqual(['false', 'true'])
  expect(await fuel.count()).toBeLessThan(6)

  // On a server without banks, the address leads to the other settings.
  await page.route(/api\/profile/, async (route) => route.fulfill({ json: { ...await (await route.fetch()).json(), hasBanks: false } }))
  await page.goto('/settings/banking')
  await page.getByRole('link', { name: 'Payment Account' }).waitFor()
  expect(await page.getByRole('button', { name: 'Connect' }).count()).toBe(0)
})

test('an expense or mileage has the same day in lists and on its screen for a user in another time zone', async () => {
  const email = await newAccount('business')
  const ask = await asker(email)
  await ask('PUT', 'user', { timeZone: 'America/New_York' })
  await ask('PUT', 'showroomsettings', { name: 'Kilbride' })
  const year = new Date().getFullYear()
  // At this moment, the next year has already begun in Tokyo.
  const date = `${year + 1}-01-01T03:00:00Z`
  await ask('POST', 'expense', { name: 'Boards', value: 20, date, validated: true })
  await ask('POST', 'mileage', { name: 'Mill', distance: 20, date })
  const page = await openIn(await member({ ...desk, timezoneId: 'Asia/Tokyo' }, { email }), '/transactions')
  await page.getByRole('link', { name: 'Boards' }).click()
  await page.getByRole('button', { name: `Date Dec 31, ${year}` }).waitFor()
  await page.goto('/mileages')
  await page.getByRole('link', { name: 'Mill' }).waitFor()
  expect(await page.getByRole('heading', { name: 'January' }).count()).toBe(0)
  await page.getByRole('link', { name: 'Mill' }).click()
  await page.getByRole('button', { name: `Date Dec 31, ${year} 10:00 PM` }).waitFor()
})

test('without the right to change expenses, there is no button for new ones, even if the page was open before the server sent the rights', async () => {
  const context = await member()
  const { ReadOnly: expenses, Hidden: incomes } = AccessRight
  await context.route(/api\/profile/, async (route) => route.fulfill({ json: { ...await (await route.fetch()).json(), expenses, incomes } }))
  const page = await openIn(context, '/transactions')
  await page.getByRole('tab', { name: 'Expenses' }).waitFor()
  await page.getByRole('tab', { name: 'Incomes' }).waitFor({ state: 'detached' })
  await page.getByRole('button', { name: 'New Expense' }).waitFor({ state: 'detached' })
})
