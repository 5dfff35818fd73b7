import { expect, test } from 'vitest'
import { open } from './browser'

test('dialogs can be used with the keyboard', async () => {
  const page = await open('/controls.html?only=Dialogs')
  const focused = page.locator(':focus')
  const dialog = page.getByRole('dialog')
  await page.getByRole('button', { name: 'askDialog', exact: true }).press('Enter')
  await dialog.getByRole('button', { name: 'One more' }).press('Enter')
  await page.getByRole('dialog', { name: 'On top' }).waitFor()
  await page.getByRole('button', { name: 'alert', includeHidden: true }).focus()
  expect(await focused.getAttribute('aria-label')).toBe('On top')
  await page.keyboard.press('Shift+Tab')
  expect(await focused.innerText()).toBe('Enregistrer et envoyer')

  await page.keyboard.press('Escape')
  await expect.poll(() => focused.innerText()).toBe('One more')
  await page.keyboard.press('Escape')
  await expect.poll(() => focused.innerText()).toBe('askDialog')
  expect(await dialog.count()).toBe(0)

  // If the button that has opened the dialog was removed or disabled, the next one gets the focus.
  for (const [name, next, end] of [
    ['askDialog, medium', 'askDialog, wide', (button: HTMLElement) => button.remove()],
    ['askDialog, wide', 'askDialog, scrollOff', (button: HTMLElement) => button.setAttribute('disabled', '')],
  ] as const) {
    await page.getByRole('button', { name }).press('Enter')
    await page.getByRole('button', { name, includeHidden: true }).evaluate(end)
    await page.keyboard.press('Escape')
    await expect.poll(() => focused.innerText()).toBe(next)
  }

  // Safari doesn't focus a button that is clicked. The focus must not go to the button that opened an earlier dialog.
  await page.getByRole('button', { name: 'askDialog', exact: true }).evaluate((button: HTMLElement) => {
    (document.activeElement as HTMLElement).blur()
    button.click()
  })
  await dialog.waitFor()
  await page.keyboard.press('Escape')
  await dialog.waitFor({ state: 'detached' })
  await page.evaluate(() => new Promise((done) => { setTimeout(done) }))
  expect(await focused.count()).toBe(0)
})

test('holding a key down starts an action only once', async () => {
  const page = await open('/controls.html?only=Dialogs')
  await page.getByRole('button', { name: 'underWait, message' }).focus()
  for (let presses = 0; presses < 3; presses++) await page.keyboard.down('Enter')
  await page.getByRole('button', { name: 'Close' }).press('Enter')
  await page.getByText('Done.').waitFor()
  expect(await page.getByText('Done.').innerText()).toBe('Done.')
})

test('the second click of a double click doesn\'t press a button that the first click has uncovered or opened', async () => {
  const page = await open('/controls.html?only=Dialogs')
  const now = Date.now()
  await page.clock.setFixedTime(now)
  const below = page.getByRole('button', { name: 'alert', exact: true })
  await below.click()
  const ok = page.getByRole('dialog').getByRole('button', { name: 'OK' })
  const [over, under] = [(await ok.boundingBox())!, (await below.boundingBox())!]
  await below.evaluate((button, way) => { Object.assign(button.style, { position: 'relative', zIndex: '1', translate: way }) },
    `${over.x - under.x}px ${over.y - under.y}px`)
  await page.mouse.move(over.x + 10, over.y + 10)
  /** Clicks as the first, second or third of several quick clicks. */
  async function click(clickCount: number) {
    await page.mouse.down({ clickCount })
    await page.mouse.up({ clickCount })
  }
  await click(1)
  await ok.waitFor({ state: 'detached' })
  await click(2)
  expect(await ok.count()).toBe(0)
  await click(1)
  await ok.waitFor()
  await click(2)
  await page.evaluate(() => new Promise(requestAnimationFrame))
  expect(await ok.count()).toBe(1)
  // After some time, another click counts, because the user has seen the dialog.
  await page.clock.setFixedTime(now + 400)
  await click(3)
  await ok.waitFor({ state: 'detached' })
})
