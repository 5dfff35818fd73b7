import { expect, test } from 'vitest'
import { open, phone } from './browser'

test('feedback that can\'t be sent stays on the page, and sending it leads back', async () => {
  const page = await open('/wish?meta=Clients: &returnUrl=/policy', phone)
  const sent: unknown[] = []
  await page.route('**/api/wish*', (route) => {
    sent.push(route.request().postDataJSON())
    return sent.length === 1 ? route.fulfill({ status: 500, json: { errorMsg: 'The disk is full.' } }) : route.fulfill({ status: 200 })
  })
  const text = page.getByRole('textbox')
  await text.fill('a map')
  await page.getByRole('button', { name: 'Send' }).tap()
  await page.getByText('The disk is full.').waitFor()
  await page.getByRole('button', { name: 'Cancel' }).last().tap()
  await page.getByRole('button', { name: 'Back' }).tap()
  await page.getByRole('button', { name: 'Stay' }).tap()
  expect(await text.inputValue()).toBe('a map')
  await page.getByRole('button', { name: 'Send' }).tap()
  await page.getByText('Thank you!').waitFor()
  await page.getByRole('heading', { name: 'Policy', exact: true }).waitFor()
  expect(sent).toEqual([{ body: 'Clients: a map' }, { body: 'Clients: a map' }])
})
