import { expect, test } from 'vitest'
import { asker, linkIn, member, newAccount, open, openIn, phone } from './browser'

test('two clients take the same time on their phones: one gets it, the other reads why and takes another', async () => {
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

  // The business closes on that weekday, and sees both appointments.
  const page = await openIn(await member(undefined, { email }), '/settings/openhours')
  await page.getByRole('button', { name: 'Closed' }).nth(1).click()
  await expect.poll(() => page.getByRole('button', { name: 'Closed', pressed: true }).count()).toBe(3)
  expect((await ask('GET', 'agenda')).items.map(({ clientName }: { clientName: string }) => clientName).sort()).toEqual(['adaeze', 'ann'])
})
