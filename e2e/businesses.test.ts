import { expect, test } from 'vitest'
import { asker, barriersIn, desk, mailsTo, member, newAccount, open, openIn, password, phone } from './browser'

test('an invited person creates an account from the link, joins the business and works there', async () => {
  const ask = await asker(await newAccount('roy'))
  const { id } = await ask('PUT', 'showroomsettings', { name: 'Kilbride & Roy' })
  const email = `kim.${crypto.randomUUID()}@example.com`
  await ask('POST', `team/${id}`, { ...await ask('GET', `team/default?email=${email}`), email })
  const link = new URL(/http\S+joinTeam=\S+/.exec(mailsTo(email)[0])![0])

  const page = await open(link.pathname + link.search, phone)
  const dialog = page.getByRole('dialog')
  for (const name of ['Password', 'Confirm Password']) await dialog.getByLabel(name, { exact: true }).fill(password)
  expect(await dialog.getByLabel('Email').inputValue()).toBe(email)
  await dialog.locator('.bd-btn-important').click()
  await dialog.getByRole('heading', { name: 'Kilbride & Roy' }).waitFor()
  expect(await barriersIn(page)).toEqual([])
  await dialog.getByRole('button', { name: 'Join' }).click()
  await expect.poll(async () => (await ask('GET', 'team')).map(({ email }: { email: string }) => email)).toContain(email)
  await dialog.waitFor({ state: 'detached' })
  // An employee isn't asked to describe a business.
  await page.getByText('Kilbride & Roy').first().waitFor()
})

test('a second business is created in the settings and opened, while another tab still shows the first one', async () => {
  const email = await newAccount('roy')
  const ask = await asker(email)
  await ask('POST', 'client', { name: 'Adaeze Okafor' })
  const context = await member(desk, { email })
  const first = await openIn(context, '/settings/business')
  const dialog = first.getByRole('dialog')
  const next = dialog.locator('.bd-btn-important')
  async function describe(name: string) {
    await dialog.getByLabel('Business Name').fill(name)
    await next.click()
    await dialog.getByRole('checkbox', { name: 'Painter' }).check()
    await next.click()
    await first.getByRole('main').getByRole('button', { name }).waitFor()
  }
  await first.getByRole('button', { name: 'Create' }).click()
  await describe('Roy Painting')
  await first.getByRole('main').getByRole('button', { name: 'Add' }).click()
  await dialog.getByRole('button', { name: 'Create' }).click()
  await describe('Alder Street Rentals')
  expect((await ask('GET', 'userbusinesses')).businesses).toHaveLength(2)

  const second = await openIn(context, '/clients')
  for (const page of [first, second]) {
    await page.goto('/clients')
    await page.getByText('Adaeze Okafor').waitFor()
  }
  await second.getByRole('button', { name: 'Roy Painting' }).click()
  await second.getByRole('dialog').getByRole('button', { name: 'Alder Street Rentals' }).click()
  await second.getByText('Adaeze Okafor').waitFor({ state: 'detached' })
  await second.reload()
  await second.getByRole('button', { name: 'Alder Street Rentals' }).waitFor()
  await first.reload()
  await first.getByText('Adaeze Okafor').waitFor()

  // A link that is opened in a new tab stays in the business of its page.
  const [third] = await Promise.all([context.waitForEvent('page'), first.getByText('Adaeze Okafor').click({ modifiers: ['ControlOrMeta'] })])
  await third.getByRole('heading', { name: 'Adaeze Okafor' }).waitFor()

  // Before the business is switched, the page asks about unsaved text.
  await first.goto('/settings/user')
  await first.getByLabel('First Name').fill('Roy')
  await first.getByRole('button', { name: 'Roy Painting' }).click()
  await dialog.getByRole('button', { name: 'Alder Street Rentals' }).click()
  await dialog.getByRole('button', { name: 'Stay' }).click()
  expect(await first.getByLabel('First Name').inputValue()).toBe('Roy')

  // A link with `business` switches to that business.
  const [{ id }] = (await ask('GET', 'userbusinesses')).businesses
  await second.goto(`/clients?business=${id}`)
  await second.getByText('Adaeze Okafor').waitFor()
  expect(new URL(second.url()).search).toBe('')
  // On a device where the user isn't signed in, the same link asks for that first.
  const elsewhere = await open(`/clients?business=${id}`, phone)
  await elsewhere.getByLabel('Email').fill(email)
  await elsewhere.getByLabel('Password').fill(password)
  await elsewhere.getByRole('dialog').getByRole('button', { name: 'Sign In', exact: true }).click()
  await elsewhere.getByText('Adaeze Okafor').waitFor()

  await ask('POST', 'client', { name: 'A tenant' })
  await second.goto('/settings/business')
  await second.getByRole('main').getByRole('button', { name: 'Alder Street Rentals' }).click()
  await second.getByRole('dialog').getByRole('button', { name: 'Delete' }).click()
  await second.getByRole('dialog').getByRole('button', { name: 'Delete' }).last().click()
  await second.getByRole('main').getByRole('button', { name: 'Alder Street Rentals' }).waitFor({ state: 'detached' })

  // The records of the deleted business still exist. It can get a new name without changing that of the current business.
  await second.getByRole('main').getByRole('button', { name: /^roy/ }).click()
  await second.getByRole('dialog').getByLabel('Business Name').fill('Alder Homes')
  await second.getByRole('dialog').locator('.bd-btn-important').click()
  await second.getByRole('dialog').getByRole('button', { name: 'Not Now' }).click()
  for (const name of ['Alder Homes', 'Roy Painting']) await second.getByRole('main').getByRole('button', { name }).waitFor()
})

test('an owner hides a screen after a confirmation, and chooses how to be notified about jobs', async () => {
  const email = await newAccount('roy')
  const ask = await asker(email)
  await ask('PUT', 'showroomsettings', { name: 'Roy Painting' })
  const page = await openIn(await member(desk, { email }), '/settings/profile')
  const dialog = page.getByRole('dialog')
  const choose = (row: string, choice: string) => page.getByRole('combobox', { name: row, exact: true }).selectOption(choice)
  await choose('Clients', 'None/Hidden')
  await dialog.getByRole('button', { name: 'Cancel' }).click()
  await choose('Mileages', 'None/Hidden')
  await dialog.getByRole('button', { name: 'OK' }).click()

  await page.getByRole('main').getByRole('button', { name: 'Notifications' }).click()
  await choose('Job Done', 'Email')
  await dialog.getByRole('button', { name: 'Save' }).click()
  await dialog.waitFor({ state: 'detached' })
  const { notifs } = await ask('GET', 'profilenotif')
  expect(notifs).toContainEqual({ typeId: 10, notif: 1 })

  await page.getByRole('button', { name: 'Save' }).first().click()
  await page.getByRole('navigation').getByRole('link', { name: 'Mileages' }).waitFor({ state: 'detached' })
  expect(await ask('GET', 'profile')).toMatchObject({ clients: 1, mileages: 2 })
})
