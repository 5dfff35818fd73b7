import { expect, test } from 'vitest'
import { desk, open, openIn, person, phone } from './browser'

test('on a desktop, the menu is beside every page, also beside "page not found"', async () => {
  const page = await open('/nowhere')
  await page.getByRole('heading', { name: 'Page not found' }).waitFor()
  const home = page.getByRole('navigation', { name: 'Menu' }).getByRole('link', { name: 'Dashboard' })
  expect(await home.getAttribute('aria-current')).toBeNull()
  expect(await page.evaluate(() => document.documentElement.scrollHeight - innerHeight), 'a short page has nothing to scroll').toBe(0)
  await home.click()
  await page.waitForURL('/')
  expect(await home.getAttribute('aria-current')).toBe('page')
})

test('on a phone, the menu slides in, and a tap outside only closes it', async () => {
  const page = await open('/', phone)
  const button = page.getByRole('button', { name: 'Menu' })
  const home = page.getByRole('link', { name: 'Dashboard' })
  const isFocused = () => button.evaluate((element) => element === document.activeElement)
  await button.waitFor()
  expect(await home.count()).toBe(0)

  await page.evaluate(() => {
    const beside = document.body.appendChild(document.createElement('button'))
    beside.style.cssText = 'position: fixed; right: 0; top: 300px; width: 60px; height: 60px'
    beside.onclick = () => { beside.textContent = 'pressed' }
  })
  await button.tap()
  await home.waitFor()
  await page.touchscreen.tap(370, 330)
  await home.waitFor({ state: 'hidden' })
  expect([await isFocused(), await page.getByText('pressed').count()]).toEqual([true, 0])
  await page.touchscreen.tap(370, 330)
  await page.getByText('pressed').waitFor()

  await button.press('Enter')
  await home.waitFor()
  await page.keyboard.press('Escape')
  await home.waitFor({ state: 'hidden' })
  expect(await isFocused()).toBe(true)
})

test('on a phone, the back button replaces the menu button', async () => {
  const page = await open('/404', phone)
  // The other button to sign in is in the menu.
  await page.getByRole('banner').getByRole('button', { name: 'Sign In' }).waitFor()
  await page.getByRole('button', { name: 'Back' }).tap()
  await page.getByRole('button', { name: 'Menu' }).waitFor()
  expect(new URL(page.url()).pathname).toBe('/')
})

test('a printed page only contains its content, from edge to edge', async () => {
  const page = await open('/focus')
  const title = page.getByRole('heading', { name: 'Focus' })
  await title.waitFor()
  await page.emulateMedia({ media: 'print' })
  expect(await page.getByRole('main').boundingBox()).toMatchObject({ x: 0, y: 0 })
  const [head, first] = [await title.boundingBox(), await page.getByRole('main').getByText('Welcome to Bildora').boundingBox()]
  expect(first!.y).toBeGreaterThan(head!.y + head!.height)
})

test.each([['desk', desk], ['phone', phone]])('app bar and menu don\'t move when their texts have loaded, on a %s', async (_, size) => {
  const context = await person(size)
  let send = () => {}
  const sent = new Promise<void>((resolve) => { send = resolve })
  await context.route('**/translations/**', (route) => sent.then(() => route.continue()))
  const page = await openIn(context)
  const boxes = () => page.evaluate(() => ['.app-bar', '.left-menu'].map((frame) => {
    const { x, y, width, height } = document.querySelector(frame)!.getBoundingClientRect()
    return x < 0 ? 'out of sight' : [x, y, width, height].join()
  }))
  await expect.poll(boxes).toEqual(expect.arrayContaining([expect.stringMatching(/^0,0,\d+,56$/)]))
  const before = await boxes()
  send()
  await page.getByRole('heading').first().waitFor()
  expect(await boxes()).toEqual(size === phone ? [before[0], 'out of sight'] : before)
})
