import { expect, test } from 'vitest'
import { asker, member, newAccount, openIn, person, phone, photo } from './browser'

test('drawings on photos of an estimate are made with keys and a finger, and shown again later', async () => {
  const page = await openIn(await member(phone), '/estimate')
  const press = (name: string | RegExp) => page.getByRole('button', { name }).first().tap()
  await press('Add images')
  await press('+ Image')
  await page.locator('.photos input').setInputFiles(['roof.png', 'wall.png', 'crack.png'].map(photo))
  await press('Add (3)')

  const pictures = page.locator('.dialog .preview')
  await pictures.nth(2).tap()
  const board = page.locator('.board')
  const { x, y, width, height } = (await board.boundingBox())!
  const touch = await page.context().newCDPSession(page)
  const at = (across: number, down: number) => ({ x: x + width * across, y: y + height * down })
  async function draw(...points: [number, number][]) {
    const [start, ...others] = points.map((point) => at(...point))
    await touch.send('Input.dispatchTouchEvent', { type: 'touchStart', touchPoints: [start] })
    for (const point of others) await touch.send('Input.dispatchTouchEvent', { type: 'touchMove', touchPoints: [point] })
    await touch.send('Input.dispatchTouchEvent', { type: 'touchEnd', touchPoints: [] })
  }

  await press('Red pen')
  await board.press('ArrowRight')
  await draw([0.4, 0.4], [0.6, 0.4], [0.6, 0.6], [0.4, 0.6], [0.4, 0.4])
  await press('Straight line')
  await draw([0.1, 0.1], [0.2, 0.3], [0.4, 0.4])
  await draw([0.8, 0.1], [0.9, 0.2])
  await press('Undo')
  await press('Add Text')
  await draw([0.1, 0.5])
  await page.getByRole('textbox').fill('dry')
  await press('OK')

  async function strokesStoredBy(leave: () => Promise<void>) {
    const stored = page.waitForRequest((request) => request.method() !== 'GET' && request.url().includes('/scrub'))
    await leave()
    const { objects } = (await stored).postDataJSON()
    return objects.map(({ text, points }: { text?: string, points: number[] }) => text ?? points.length)
  }
  expect(await strokesStoredBy(() => page.getByRole('dialog', { name: 'Drawing' }).getByRole('button', { name: 'Back' }).tap())).toEqual([4, 10, 4, 'dry'])
  await pictures.nth(2).tap()
  await board.press('ArrowUp')
  expect(await strokesStoredBy(() => board.press('Escape'))).toEqual([4, 10, 4, 'dry', 4])

  await page.reload()
  const drawn = page.locator('.document .qv-attachment canvas')
  await drawn.waitFor()
  const isRed = () => drawn.evaluate((canvas: HTMLCanvasElement) => {
    const { data } = canvas.getContext('2d')!.getImageData(canvas.width * 0.59, canvas.height * 0.5, canvas.width * 0.02, 1)
    return data.some((value, index) => index % 4 === 0 && value > 200 && data[index + 3] > 100)
  })
  await expect.poll(isRed).toBe(true)
  // For printing, the page only changes its size: picture and drawing have to shrink together.
  expect(await drawn.evaluate(({ parentElement: frame }) => {
    frame!.style.width = '90px'
    return ['img', 'canvas'].map((part) => frame!.querySelector(part)!.clientWidth)
  })).toEqual([90, 90])
  expect(await page.locator('.document .qv-attachment').count()).toBe(3)

  // Pictures that a bad connection has cut off appear when it is back.
  const isShown = () => page.locator('.document .qv-attachment img').first().evaluate((image: HTMLImageElement) => image.complete && !!image.naturalWidth)
  await page.route('**/uploads/*', (route) => route.abort())
  const missing = page.waitForEvent('requestfailed', (request) => request.url().includes('/uploads/'))
  await page.reload()
  await missing
  await drawn.waitFor({ state: 'detached' })
  expect(await isShown()).toBe(false)
  await page.unroute('**/uploads/*')
  await page.context().setOffline(true)
  await page.context().setOffline(false)
  await expect.poll(isShown).toBe(true)
})

test('a document that has only a file can lose it, and get many photos at once, which the client looks through', async () => {
  const email = await newAccount()
  const page = await openIn(await member(undefined, { email }), '/estimate')
  const press = (name: string) => page.getByRole('button', { name, exact: true }).last().click()
  await press('Add images')
  const chooser = page.waitForEvent('filechooser')
  await press('+ File')
  await (await chooser).setFiles([{ name: 'plan.pdf', mimeType: 'application/pdf', buffer: Buffer.from('%PDF') }])
  await page.getByRole('dialog').getByText('plan.pdf').waitFor()
  await press('OK')
  await page.getByRole('dialog').waitFor({ state: 'detached' })
  await press('plan.pdf')
  await page.getByRole('dialog').getByRole('button', { name: /^More/ }).click()
  await page.getByRole('menuitem', { name: 'Remove' }).click()
  await page.getByRole('dialog').getByText('plan.pdf').waitFor({ state: 'detached' })
  await press('OK')
  await press('Add images')
  await press('+ Image')
  await page.locator('.photos input').setInputFiles(Array.from({ length: 30 }, (_, index) => photo(`${index}.png`)))
  await press('Add (30)')
  await expect.poll(() => page.locator('.document .qv-attachment').count()).toBe(30)

  const { shareId } = await (await asker(email))('POST', 'share', { id: Number(/\d+/.exec(new URL(page.url()).pathname)), action: 1 })
  const client = await openIn(await person(phone), `/estimate-preview/${shareId}`)
  // On a slow connection, nobody has to wait for a photo in full size before the next one.
  await client.route(/uploads\/\d+\.jpg/, () => {})
  await client.locator('.document .preview').first().tap()
  for (const name of ['Next picture', 'Next picture', 'Close']) await client.getByRole('button', { name }).tap()
})
