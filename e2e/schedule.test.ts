import { expect, test } from 'vitest'
import { asker, desk, inPocket, linkIn, member, newAccount, open, openIn, phone } from './browser'

test('if two clients choose the same time, one gets it, and the other one sees a message and chooses another time', async () => {
  const email = await newAccount('business')
  const ask = await asker(email)
  await ask('PUT', 'showroomsettings', { name: 'Kilbride & Roy', email })
  const link = async (name: string) => {
    const address = `${name}.${crypto.randomUUID()}@example.com`
    const client = await ask('POST', 'client', { name, email: address })
    await ask('POST', 'share', { action: 18, clientId: client.id, email: address, subject: 'Book', body: 'Hi', urlLabel: 'Book' })
    return linkIn(address, 'schedule')
  }
  const [one, other] = await Promise.all([await link('adaeze'), await link('ann')].map((path) => open(path, phone)))
  const times = (page: typeof one) => page.locator('.slots').getByRole('button')
  const first = (await times(other).first().textContent())!
  await times(one).first().tap()
  await one.getByText('Confirmed').waitFor()
  await times(other).first().tap()
  await other.getByRole('alert').filter({ hasText: 'no longer free' }).waitFor()
  expect(await times(other).first().textContent()).not.toBe(first)
  await times(other).first().tap()
  await other.getByText('Confirmed').waitFor()
  await other.reload()
  await other.getByText('Confirmed').waitFor()

  // The business sets this weekday to closed, and sees both appointments.
  const page = await openIn(await member(undefined, { email }), '/settings/openhours')
  await page.getByRole('button', { name: 'Closed' }).nth(1).click()
  await expect.poll(() => page.getByRole('button', { name: 'Closed', pressed: true }).count()).toBe(3)
  expect((await ask('GET', 'agenda')).items.map(({ clientName }: { clientName: string }) => clientName).sort()).toEqual(['adaeze', 'ann'])
})

test('a client confirms the proposed time, or reads that it was changed; the member is notified and offers other times', async () => {
  const email = await newAccount('business')
  const ask = await asker(email)
  const address = `ann.${crypto.randomUUID()}@example.com`
  const { id } = await ask('POST', 'client', { name: 'Ann Lindqvist', email: address })
  const page = await openIn(await member(undefined, { email }), `/client/${id}`)
  const options = page.getByRole('dialog', { name: 'Send Schedule Link' })
  const send = async () => {
    await options.getByRole('button', { name: 'Next' }).click()
    await page.getByRole('dialog', { name: 'Send', exact: true }).getByRole('button', { name: 'Send' }).click()
    await page.getByRole('dialog').waitFor({ state: 'detached' })
    return open(linkIn(address, 'schedule'), phone)
  }
  const visits = async () => (await ask('GET', `agenda?clientId=${id}`)).items

  await page.getByRole('button', { name: 'More' }).click()
  await page.getByRole('menuitem', { name: 'Send Schedule Link' }).click()
  await options.getByRole('button', { name: 'Confirm Only' }).click()
  expect(await options.getByRole('button', { name: 'Next' }).isDisabled()).toBe(true)
  await options.locator('.slots').getByRole('button').first().click()
  const client = await send()
  const confirm = client.getByRole('button', { name: 'Confirm' })
  await confirm.waitFor()
  const [visit] = await visits()
  const startDate = new Date(Date.parse(visit.startDate) + 1_800_000).toISOString()
  await ask('PUT', `agenda/${visit.id}?modified=startDate`, { startDate })
  await confirm.tap()
  await client.getByRole('alert').filter({ hasText: 'changed in the meantime' }).waitFor()
  await confirm.tap()
  await client.getByText('Confirmed').waitFor()
  expect(await visits()).toMatchObject([{ id: visit.id, startDate, status: 2 }])

  await page.goto(linkIn(email, 'agenda'))
  await page.getByRole('dialog', { name: 'Event' }).getByRole('button', { name: 'Send Schedule Link' }).click()
  const again = await send()
  await again.locator('.slots').getByRole('button').last().tap()
  await again.locator('[aria-live]').getByText('Confirmed').waitFor()
  await again.locator('h1:focus').waitFor()
  const moved = await visits()
  expect([moved.length, moved[0].startDate > startDate]).toEqual([1, true])

  // The business moves the visit while the page is open on the client's phone.
  const time = again.locator('[aria-live] b')
  const before = await time.textContent()
  await inPocket(again, () => ask('PUT', `agenda/${visit.id}?modified=startDate`, { startDate }))
  await expect.poll(() => time.textContent()).not.toBe(before)
})

test('a traveling owner is asked once which time zone the opening hours use; clients see the times of the business', async () => {
  const email = await newAccount('business')
  const ask = await asker(email)
  await ask('GET', 'Account/UserInfo?timeZone=America/Chicago')
  await ask('PUT', 'showroomsettings', { name: 'Kilbride & Roy', email })
  const address = `ann.${crypto.randomUUID()}@example.com`
  const client = await ask('POST', 'client', { name: 'Ann', email: address })

  const page = await openIn(await member({ ...desk, timezoneId: 'Europe/Paris' }, { email }), '/settings/openhours')
  const monday = page.getByRole('group', { name: 'Monday' })
  await page.getByText('Central Time').waitFor()
  await monday.getByRole('button', { name: 'Closed' }).click()
  await page.getByRole('button', { name: 'Cancel' }).click()
  await monday.getByRole('button', { name: 'Open', pressed: true }).waitFor()
  await monday.getByRole('button', { name: '5:00 PM' }).click()
  await page.getByRole('button', { name: 'Central Time', exact: true }).click()
  await page.getByRole('dialog', { name: 'To' }).waitFor()
  await page.keyboard.press('Escape')
  await monday.getByRole('button', { name: 'Closed' }).click()
  await monday.getByRole('button', { name: 'Closed', pressed: true }).waitFor()

  await ask('POST', 'share', { action: 18, clientId: client.id, email: address, subject: 'Book', body: 'Hi', urlLabel: 'Book' })
  const booking = await open(linkIn(address, 'schedule'), { ...phone, timezoneId: 'America/New_York' })
  await booking.getByText('All times: Central Time').waitFor()
  await booking.locator('.slots').getByRole('button', { name: '8:00 AM' }).first().tap()
  await booking.getByText('Confirmed').waitFor()
  const [{ startDate }] = (await ask('GET', 'agenda')).items
  expect(new Date(startDate).toLocaleTimeString('en-US', { timeZone: 'America/Chicago' })).toBe('8:00:00 AM')
})
