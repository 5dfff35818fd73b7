import { expect, test } from 'vitest'
import { asker, desk, linkIn, mailsTo, member, newAccount, open, openIn, password, phone } from './browser'

/** Creates an account with a business of this name. */
async function business(name: string) {
  const email = await newAccount('business')
  const ask = await asker(email)
  const { id } = await ask('PUT', 'showroomsettings', { name, email })
  return { email, ask, signedIn: { email, ShowroomId: String(id) } }
}

test('a request is sent to a business and to somebody without an account, both bid, and one bid is accepted', async () => {
  const [roy, dan] = [await business('Kilbride & Roy'), await business('Doors by Dan')]
  const newcomer = `newcomer.${crypto.randomUUID()}@example.com`
  const { id } = await roy.ask('POST', 'project', { typeId: 40, name: 'Stairwells', items: [{ customName: 'Fire door', customQuantity: 12 }] })
  // Estimates don't show the answer to this question, but those who bid need it.
  const question = { __type: 102, name: 'Width', value: '36 inches', visible: true, visibleInResult: false }
  const site = { __type: 116, name: 'Site', visible: true, addressLine1: '5 King Street', city: 'Hamilton' }
  await roy.ask('POST', `projectmerge/${id}`, { design: { __type: 100, name: 'Doors', visible: true, children: [question, site] } })
  const page = await openIn(await member(undefined, roy.signedIn), `/request/${id}`)
  for (const email of [dan.email, newcomer]) {
    await page.getByRole('button', { name: 'Add Email' }).click()
    await page.getByRole('dialog').getByLabel('Email').fill(email)
    await page.getByRole('dialog').getByRole('button', { name: 'Add' }).click()
    await page.getByRole('listitem').filter({ hasText: email }).waitFor()
  }
  await page.getByRole('button', { name: 'Send', exact: true }).first().click()
  await page.getByRole('dialog').getByRole('button', { name: 'Send' }).click()
  await page.waitForURL('**/requests')

  // Somebody who creates an account in order to bid returns to the request.
  const first = await openIn(await member(desk, dan.signedIn), linkIn(dan.email, 'lead-preview'))
  await first.getByText('36 inches').waitFor()
  await first.getByText('5 King Street, Hamilton').waitFor()
  const second = await open(linkIn(newcomer, 'lead-preview'), phone)
  await second.getByRole('button', { name: 'I Want To Bid' }).tap()
  await second.getByRole('button', { name: 'Create an Account' }).tap()
  await second.getByLabel('Email').fill(newcomer)
  await second.getByLabel('Password', { exact: true }).fill(password)
  await second.getByLabel('Confirm Password').fill(password)
  await second.getByRole('button', { name: 'Create', exact: true }).tap()
  await second.getByRole('button', { name: 'Not Now' }).tap()

  for (const [bidder, price] of [[first, 100], [second, 80]] as const) {
    await bidder.getByRole('button', { name: 'I Want To Bid' }).last().click()
    await bidder.waitForURL(/\/estimate\/\d+/)
    await bidder.getByLabel('Price').fill(String(price))
    await bidder.getByLabel('Price').press('Tab')
    await bidder.getByText(`$${price * 12}`.replace(/(\d)(\d{3})$/, '$1,$2')).first().waitFor()
    await bidder.getByRole('button', { name: 'Add a contract' }).click()
    await bidder.getByRole('dialog').getByRole('textbox', { name: 'Contract' }).fill('Half is due at the start.')
    await bidder.getByRole('dialog').getByRole('button', { name: 'Save' }).click()
    await bidder.getByText('Half is due at the start.').waitFor()
    await bidder.getByRole('button', { name: 'Send to client' }).last().click()
    await bidder.getByRole('dialog').getByRole('button', { name: 'Send', exact: true }).click()
    await bidder.getByRole('dialog').waitFor({ state: 'detached' })
  }

  // The mail about a bid links to the page where it is answered. The request shows both bids.
  const answer = /http\S+\/bid-response\/\S+/.exec(mailsTo(roy.email).at(-1)!)![0]
  await page.goto(`/request/${id}`)
  await page.getByRole('button', { name: '$1,200.00' }).waitFor()
  await page.getByRole('button', { name: '$960.00' }).click()
  await page.waitForURL(({ pathname }) => answer.endsWith(pathname))
  await page.getByText('Half is due at the start.').waitFor()
  const visitor = await open(answer, phone)
  await visitor.getByRole('main').getByRole('button', { name: 'Sign In' }).tap()
  await visitor.getByRole('dialog').getByLabel('Email').waitFor()
  const colleague = await openIn(page.context(), answer)
  await colleague.getByRole('button', { name: 'Decline', disabled: false }).first().waitFor()
  await page.getByRole('button', { name: 'Accept', exact: true }).first().click()
  await page.waitForURL(`**/request/${id}`)
  await colleague.getByRole('button', { name: 'Decline' }).first().click()
  await colleague.getByRole('dialog').getByRole('button', { name: 'Decline' }).click()
  await colleague.getByRole('dialog').getByText('Somebody else has changed the status').waitFor()
  await page.getByRole('listitem').filter({ hasText: 'Accepted' }).getByText('$960.00').waitFor()
  const ask = await asker(newcomer)
  const [bid] = (await ask('GET', 'estimates')).focus.items
  expect(bid).toMatchObject({ name: '1', status: 2 })

  await ask('POST', 'project?overwrite=1', { id: bid.id })
  await page.goto(answer)
  await page.getByText('The business is changing this version').waitFor()
  expect(await page.getByText('Canceled').count()).toBe(0)
})
