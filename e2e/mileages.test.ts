import { expect, test } from 'vitest'
import { asker, desk, member, newAccount, openIn, phone } from './browser'

test('a trip is marked as business, added to a mileage with its rate, and billed', async () => {
  const email = await newAccount()
  const ask = await asker(email)
  const client = await ask('POST', 'client', { name: 'Luis Feld', addressLine1: '12, Elm Street', latitude: 45.42, longitude: -75.69 })
  // A fixed date, because the page only shows the trips of this year: on January 1, these could be from the year before.
  const now = Date.parse('2026-06-15T18:00:00Z')
  const start = now - 4 * 36e5
  // Twenty minutes at home, a quarter of an hour on the road, then at work, and back.
  for (const [minute, north] of [[0, 0], [20, 0], [25, 5], [35, 10], [55, 10], [70, 0], [90, 0]]) {
    await ask('POST', 'location', {
      dateTime: new Date(start + minute * 6e4).toISOString(), latitude: 45.42 + north / 69.1, longitude: -75.69, deviceName: 'van',
    })
  }

  const { userId, workspace } = await ask('GET', 'profile')
  // This browser is not the device that has recorded the trips, but shows them.
  const context = await member(phone, { email, [`LocalCache-${userId}-MileageLastClientId-${workspace}`]: String(client.id) })
  await context.clock.install({ time: now })
  const page = await openIn(context, '/mileages')
  await page.getByRole('tab', { name: 'Locations' }).click()
  const trips = page.getByRole('button', { name: '10 mi' })
  const distance = page.getByText('Business Distance').locator('..')
  const [back, there] = [trips.first(), trips.last()]
  await back.scrollIntoViewIfNeeded()
  const box = (await back.boundingBox())!
  await page.mouse.move(box.x + 40, box.y + 20)
  await page.mouse.down()
  await page.mouse.move(box.x + 60, box.y + 22)
  await page.mouse.move(box.x + 80, box.y + 24)
  await page.mouse.up()
  await distance.getByText('10 mi').waitFor()
  await there.press('ArrowRight')
  await distance.getByText('20 mi').waitFor()
  await there.press('ArrowLeft')
  await distance.getByText('10 mi').waitFor()
  await there.press('Enter')
  await page.getByRole('dialog', { name: 'Map' }).getByRole('button', { name: 'Close' }).click()

  await page.getByRole('button', { name: 'Create Mileage' }).click()
  await page.getByRole('button', { name: 'Select All' }).click()
  const field = page.getByLabel('Distance mi')
  await expect.poll(() => field.inputValue()).toBe('10')
  await page.getByLabel('Mileage Rate').fill('0.7')
  // The client of the last mileage is selected.
  await page.getByRole('button', { name: 'Client Luis Feld' }).waitFor()
  await page.getByRole('button', { name: 'Save' }).click()
  await distance.getByText('0 mi', { exact: true }).waitFor()
  const { all } = await ask('GET', `mileages?clientId=${client.id}`)
  expect(all.items).toMatchObject([{ distance: 10, distanceUnit: 'mi', rate: 0.7, locations: [{}] }])
  const { projectId } = await ask('POST', 'invoicemaker', { clientId: client.id, includeMileages: true, selectedMileageIds: [all.items[0].id] })
  expect((await ask('GET', `shoppingitem?projectId=${projectId}`)).items).toMatchObject([{ customQuantity: 10, customPrice: 0.7 }])
})

test('the distance between two clients is added to the typed distance, in the unit of the mileage', async () => {
  const email = await newAccount()
  const ask = await asker(email)
  for (const [name, city, zipCode] of [['Luis Feld', 'Chicago', '60614'], ['Ann Lindqvist', 'Evanston', '60202']]) {
    await ask('POST', 'client', { name, addressLine1: '12, Oak Street', city, state: 'IL', zipCode })
  }
  await ask('POST', 'project', { typeId: 2, name: 'Gutters' })
  const { id } = await ask('POST', 'mileage', { distance: 5, distanceUnit: 'km' })
  const page = await openIn(await member(desk, { email }), `/mileage/${id}`)
  await page.getByRole('button', { name: 'Project/Job' }).click()
  await page.getByRole('dialog').getByText('Gutters').click()
  await page.getByRole('button', { name: 'Distance Calculator' }).click()
  const dialog = page.getByRole('dialog', { name: 'Distance Calculator' })
  for (const name of ['Luis Feld', 'Ann Lindqvist']) {
    await dialog.getByRole('button', { name: 'Select Client' }).first().click()
    await page.getByRole('dialog').last().getByText(name).click()
  }
  await dialog.getByRole('button', { name: 'Calculate Distance' }).click()
  await dialog.getByText('≈ 16.5 km').waitFor()
  await dialog.getByRole('button', { name: 'Add' }).click()
  await page.getByRole('button', { name: 'Save' }).click()
  await page.getByRole('link', { name: '21.5 km' }).waitFor()
})

test('if a location can\'t be saved, the page says so, and it can be added again', async () => {
  const context = await member({ ...desk, permissions: ['geolocation'], geolocation: { latitude: 45, longitude: -75 } })
  const page = await openIn(context, '/mileages')
  await page.getByRole('tab', { name: 'Locations' }).click()
  await page.route('**/api/location?manual=true', (route) => route.fulfill({ status: 500, json: { errorMsg: 'The disk is full.' } }), { times: 1 })
  await page.getByRole('button', { name: 'Add Current Location' }).click()
  await page.getByRole('dialog').filter({ hasText: 'The disk is full.' }).getByRole('button', { name: 'OK' }).click()
  await page.getByRole('button', { name: 'Add Current Location' }).click()
  await page.getByRole('main').getByRole('listitem').waitFor()
})
