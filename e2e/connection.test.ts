import { expect, test } from 'vitest'
import type { Page } from 'playwright'
import { asker, inPocket, mailsTo, member, newAccount, open, openIn, password, person, phone, photo, routeScript } from './browser'

test('without a connection, the page shows a message, keeps what was typed, and saves it when the connection is back', async () => {
  const email = await newAccount()
  const page = await open()
  await page.getByRole('banner').getByRole('button', { name: 'Sign In' }).click()
  const dialog = page.getByRole('dialog', { name: 'Sign In' })
  await dialog.getByLabel('Email').fill(email)
  await dialog.getByLabel('Password').fill(password)
  await page.waitForLoadState('networkidle')

  await page.context().setOffline(true)
  await dialog.getByLabel('Password').press('Enter')
  await dialog.getByText('No internet connection').waitFor()
  const toast = page.getByRole('status').filter({ hasText: 'No internet connection' })
  const close = toast.getByRole('button', { name: 'Close' }).locator('svg')
  await expect.poll(() => close.evaluate((icon: SVGSVGElement) => icon.getBBox().width)).toBeGreaterThan(0)

  await page.context().setOffline(false)
  await toast.waitFor({ state: 'detached' })
  await dialog.getByRole('button', { name: 'Sign In' }).click()
  await page.getByRole('navigation', { name: 'Menu' }).getByText(email).waitFor()
})

test('prices typed without a connection cause only one message and a question before leaving, and are saved when the connection is back', async () => {
  const email = await newAccount()
  const ask = await asker(email)
  const { id } = await ask('POST', 'project', { typeId: 0, items: ['Deck', 'Rail'].map((customName) => ({ customName, customQuantity: 1, customPrice: 103 })) })
  const page = await openIn(await member(undefined, { email }), `/estimate/${id}`)
  const price = (name: string) => page.getByRole('listitem').filter({ hasText: name }).getByLabel('Price')
  await price('Deck').waitFor()
  await page.waitForLoadState('networkidle')
  await page.context().setOffline(true)
  await price('Deck').fill('115')
  const message = page.getByRole('dialog', { name: 'Error' })
  await message.getByRole('button', { name: 'Cancel' }).click()
  await price('Rail').fill('12')
  await price('Rail').press('Tab')
  await page.getByRole('link', { name: 'Clients' }).click()
  await message.getByRole('button', { name: 'Stay' }).click()
  expect([await price('Deck').inputValue(), await message.count()]).toEqual(['115.00', 0])

  await page.context().setOffline(false)
  await expect.poll(async () => (await ask('GET', `shoppingitem?projectId=${id}`)).items).toMatchObject([{ customPrice: 115 }, { customPrice: 12 }])
  await page.waitForLoadState('networkidle')
  expect([await price('Deck').inputValue(), await price('Rail').inputValue()]).toEqual(['115.00', '12.00'])
})

test('an estimate is mailed only once if the response is lost and the user sends it again', async () => {
  const email = await newAccount()
  const ask = await asker(email)
  const address = `client.${crypto.randomUUID()}@example.com`
  const { id: clientId } = await ask('POST', 'client', { name: 'Nora Feld', email: address })
  const { id } = await ask('POST', 'project', { typeId: 0, clientId, items: [{ customName: 'Deck', customQuantity: 1, customPrice: 103 }] })
  const page = await openIn(await member(undefined, { email }), `/estimate/${id}`)
  await page.route('**/api/share?requestKey=*', (route) => route.fetch().then(() => route.abort()), { times: 1 })
  await page.getByRole('button', { name: 'Send to Client' }).click()
  const send = page.getByRole('dialog').getByRole('button', { name: 'Send', exact: true })
  await send.click()
  await page.getByRole('dialog', { name: 'Error' }).getByRole('button', { name: 'OK' }).click()
  await send.click()
  await page.getByText(`Sent to ${address}`).first().waitFor()
  expect(mailsTo(address)).toHaveLength(1)
})

test('a page that could not be loaded isn\'t marked as current in the navigation bar of a phone', async () => {
  const page = await open('/', phone)
  const clients = page.getByRole('link', { name: 'Clients' })
  await clients.waitFor()
  // Otherwise, a message about the rest of the page could cover the link.
  await page.waitForLoadState('networkidle')
  await page.context().setOffline(true)
  await clients.tap()
  await page.getByText('Unable to reach the server.').waitFor()
  await page.getByRole('button', { name: 'Cancel' }).tap()
  expect(await clients.getAttribute('aria-current')).toBeNull()
})

test('a screen that could not be loaded opens with the next try, and the first try is automatic', async () => {
  const context = await person()
  let refusals = 3
  await routeScript(context, /QV.ACCBANNED/, (route) => (refusals-- > 0 ? route.abort() : route.continue()))
  const page = await openIn(context, '/nowhere')
  await page.getByRole('heading', { name: 'Page not found' }).waitFor()
  await context.unroute('**/*.js')
  await context.setOffline(true)
  await page.getByRole('navigation', { name: 'Menu' }).getByRole('link', { name: 'Clients' }).click()
  await page.getByText('Unable to reach the server.').waitFor()
  await page.getByRole('button', { name: 'Retry' }).click()
  await page.getByText('Unable to reach the server.').waitFor()
  await context.setOffline(false)
  await page.getByRole('button', { name: 'Retry' }).click()
  await page.waitForURL(/clients/)
  await page.getByRole('heading').first().waitFor()
})

test('a page whose first script could not be loaded requests it again', async () => {
  const page = await (await person()).newPage()
  let refusals = 3
  await page.route('**/assets/index-*.js', (route) => (refusals-- > 0 ? route.abort() : route.continue()))
  await page.goto('/nowhere')
  await page.getByRole('heading', { name: 'Page not found' }).waitFor()
})

test('without a connection, the map shows a message, and it loads when the connection is back', async () => {
  const page = await open()
  await page.getByRole('heading').first().waitFor()
  await page.waitForLoadState('networkidle')
  await page.context().setOffline(true)
  await page.getByRole('button', { name: /^Focus/ }).click()
  await page.getByRole('tab', { name: 'Map' }).click()
  const panel = page.getByRole('tabpanel', { name: 'Map' })
  await panel.getByText('No internet connection').waitFor()
  await page.context().setOffline(false)
  await panel.getByRole('button', { name: 'Zoom in' }).waitFor()
})

test('if a script is missing in Firefox, the page reloads, but only after the comment of a picture was saved', async () => {
  const email = await newAccount()
  const ask = await asker(email)
  const { id } = await ask('POST', 'project', { typeId: 0, name: 'Deck' })
  const context = await member(undefined, { email })
  await context.addInitScript(() => { CSS.supports = () => true })
  const page = await openIn(context, `/estimate/${id}`)
  await page.getByRole('button', { name: 'Add images' }).click()
  await page.getByRole('button', { name: '+ Image' }).click()
  await page.locator('.photos input').setInputFiles(photo('wall.png'))
  await page.getByRole('button', { name: 'Add (1)' }).click()
  const comment = page.getByRole('textbox', { name: 'Comments' })
  await comment.waitFor()
  await page.waitForLoadState('networkidle')

  await context.setOffline(true)
  const cancel = page.getByRole('dialog', { name: 'Error' }).getByRole('button', { name: 'Cancel' })
  await page.evaluate(() => dispatchEvent(new Event('vite:preloadError')))
  await comment.fill('Leak')
  await cancel.click()
  const reloaded = page.waitForEvent('load')
  await context.setOffline(false)
  await comment.focus()
  await comment.blur()
  const images = async () => (await ask('GET', `project/${id}`)).images
  await expect.poll(images).toMatchObject([{ comment: 'Leak' }])
  await reloaded
})

async function addPicture(page: Page) {
  await page.getByRole('button', { name: '+ Image' }).first().click()
  await page.locator('.photos input').setInputFiles(photo('wall.png'))
  await page.getByRole('button', { name: 'Add (1)' }).click()
}

/** Opens the screen of a new record, adds a picture, and returns the field for its comment. */
async function commentOn(type: 'project' | 'expense', path: string) {
  const email = await newAccount()
  const ask = await asker(email)
  const { id } = await ask('POST', type, { name: 'Fence', typeId: 2 })
  const page = await openIn(await member(undefined, { email }), path + id)
  if (type === 'project') await page.getByRole('button', { name: 'Add images' }).click()
  await addPicture(page)
  const comment = page.getByRole('textbox', { name: 'Comments' })
  await comment.waitFor()
  await page.waitForLoadState('networkidle')
  const picture = async () => (await ask('GET', `${type}/${id}`)).images[0]
  return { page, comment, ask, picture, stored: async () => (await picture()).comment }
}

test.each([
  ['a job', 'project', '/job/', '**/api/shoppingitem?*'],
  ['an expense', 'expense', '/expense/', '**/api/expense/*'],
] as const)('a picture and its comment stay if they were saved while the page was loading the record again: %s', async (_, type, path, loading) => {
  const { page, comment, stored } = await commentOn(type, path)
  /** The server answers before the change is saved, and the answer arrives afterwards. */
  async function whileLoading(request: RegExp, change: () => Promise<unknown>) {
    const saved = page.waitForResponse((response) => request.test(`${response.request().method()} ${response.url()}`))
    const arrived = page.waitForResponse(loading)
    const answered = new Promise<void>((done) => {
      page.route(loading, async (route) => {
        const response = await route.fetch()
        done()
        await saved
        await route.fulfill({ response })
      }, { times: 1 })
    })
    await inPocket(page, () => Promise.resolve())
    await answered
    await change()
    await arrived
    await page.evaluate(() => new Promise(requestAnimationFrame))
  }
  await whileLoading(/^PUT .*upload/, () => comment.pressSequentially('Leak'))
  await comment.pressSequentially(' in the roof')
  expect(await comment.inputValue()).toBe('Leak in the roof')
  await expect.poll(stored).toBe('Leak in the roof')

  await whileLoading(/^POST .*sourceUploadId/, () => addPicture(page))
  await expect.poll(() => comment.count()).toBe(2)
})

test('"Retry" sends the newest comment of a picture, also if it was typed after the user had left the page and come back', async () => {
  const { page, comment, stored } = await commentOn('expense', '/expense/')
  let lose = () => {}
  const isLost = new Promise<void>((done) => { lose = done })
  await page.route('**/api/upload/*', (route) => isLost.then(() => route.abort()), { times: 1 })
  const sent = page.waitForRequest('**/api/upload/*')
  await comment.fill('Leak')
  await sent
  await page.getByRole('link', { name: 'Clients' }).click()
  await page.getByRole('heading', { level: 1, name: 'Clients' }).waitFor()
  await page.goBack()
  await comment.fill('Leak in the roof')
  await expect.poll(stored).toBe('Leak in the roof')
  lose()
  const repeated = page.waitForResponse('**/api/upload/*')
  await page.getByRole('dialog').getByRole('button', { name: 'Retry' }).click()
  await repeated
  expect(await stored()).toBe('Leak in the roof')
})

test('the comment that a colleague has written meanwhile is shown when the pictures of a job are opened', async () => {
  const { page, comment, ask, picture } = await commentOn('project', '/job/')
  await page.getByRole('dialog').getByRole('button', { name: 'OK' }).click()
  await ask('PUT', `upload/${(await picture()).imageId}`, { comment: 'Leak' })
  await page.locator('main .preview').click()
  await expect.poll(() => comment.inputValue()).toBe('Leak')
})
