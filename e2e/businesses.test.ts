import { expect, test } from 'vitest'
import { asker, desk, mailsTo, member, newAccount, open, openIn, password, phone } from './browser'

test('whoever is invited creates an account from the message, joins, and works in that business', async () => {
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
  if (process.env.SHOTS) await page.screenshot({ path: `${process.env.SHOTS}/join.png` })
  await dialog.getByRole('button', { name: 'Join' }).click()
  await expect.poll(async () => (await ask('GET', 'team')).map(({ email }: { email: string }) => email)).toContain(email)
  await dialog.waitFor({ state: 'detached' })
  // An employee has no business to describe.
  await page.getByText('Kilbride & Roy').first().waitFor()
})

test('a tab goes on in its business while another one switches', async () => {
  const email = await newAccount('roy')
  const ask = await asker(email)
  await ask('PUT', 'showroomsettings', { name: 'Roy Painting' })
  await ask('POST', 'client', { name: 'Adaeze Okafor' })
  await ask('PUT', 'showroomsettings?createNew=true', { name: 'Alder Street Rentals', city: 'Ottawa' })
  const context = await member(desk, { email })
  const [first, second] = [await openIn(context, '/clients'), await openIn(context, '/clients')]
  for (const page of [first, second]) await page.getByText('Adaeze Okafor').waitFor()

  await second.getByRole('button', { name: 'Roy Painting' }).click()
  const dialog = second.getByRole('dialog')
  await dialog.getByRole('button', { name: 'Alder Street Rentals' }).waitFor()
  if (process.env.SHOTS) await second.screenshot({ path: `${process.env.SHOTS}/selector.png` })
  await dialog.getByRole('button', { name: 'Alder Street Rentals' }).click()
  await second.getByRole('button', { name: 'Alder Street Rentals' }).waitFor()
  await second.getByText('Adaeze Okafor').waitFor({ state: 'detached' })
  await second.reload()
  await second.getByRole('button', { name: 'Alder Street Rentals' }).waitFor()

  await first.reload()
  await first.getByText('Adaeze Okafor').waitFor()
  await first.getByRole('button', { name: 'Roy Painting' }).waitFor()
})
