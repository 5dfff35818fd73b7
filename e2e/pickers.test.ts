import { expect, test } from 'vitest'
import { open, phone } from './browser'

test('dates and times can be picked on a phone', async () => {
  const page = await open('/controls.html?only=DatePicker', phone)
  const shown = page.getByRole('status')
  const ok = page.getByRole('button', { name: 'OK' })

  await page.getByRole('button', { name: 'Date', exact: true }).tap()
  await page.getByRole('listbox', { name: 'month' }).getByText('November').tap()
  await page.getByRole('button', { name: 'calendar' }).tap()
  await page.getByRole('gridcell', { name: 'Wednesday, November 18, 2026' }).tap()
  await ok.tap()
  expect(await shown.textContent()).toContain('Wed, Nov 18, 2026 10:45 AM')

  await page.getByRole('button', { name: 'Date, from and to' }).tap()
  await page.getByRole('tab', { name: 'From' }).tap()
  await page.getByRole('button', { name: 'clock' }).tap()
  const face = page.getByRole('slider').locator('..')
  const { width, height } = (await face.boundingBox())!
  await face.tap({ position: { x: width - 20, y: height / 2 } }) // 3 o'clock
  await face.tap({ position: { x: width / 2, y: height - 20 } }) // half past
  await page.getByRole('button', { name: 'pm' }).tap()
  await ok.tap()
  expect(await shown.textContent()).toContain('Wed, Nov 18, 2026 3:30 PM')

  await page.getByRole('button', { name: 'Date', exact: true }).tap()
  await page.getByRole('button', { name: 'Today' }).tap()
  await ok.tap()
  expect(await shown.textContent()).toContain(new Date().toLocaleDateString('en', { month: 'short', day: '2-digit', year: 'numeric' }))
})

test('dates, durations and periods can be picked with the keyboard', async () => {
  const page = await open('/controls.html?only=DatePicker')
  const press = async (...keys: string[]) => {
    for (const key of keys) await page.keyboard.press(key)
  }
  await page.getByRole('button', { name: 'Date', exact: true }).focus()
  await press('Enter')
  await page.getByRole('listbox', { name: 'year' }).focus()
  await press('ArrowDown', 'Tab', 'f', 'Tab', 'End') // 2027, February, its last day
  await page.getByRole('button', { name: 'calendar' }).press('Enter')
  await page.getByRole('gridcell', { selected: true }).focus()
  await press('ArrowRight', 'PageDown', 'Enter')
  await page.getByRole('button', { name: 'OK' }).press('Enter')
  expect(await page.getByRole('status').textContent()).toContain('Thu, Apr 01, 2027 10:45 AM')

  await page.goto('/controls.html?only=Pickers')
  await page.getByRole('button', { name: '1h30' }).press('Enter')
  await page.getByRole('listbox', { name: 'hour' }).focus()
  await press('1', '2', 'Tab', 'Home')
  await page.getByRole('button', { name: 'OK' }).press('Enter')
  await page.getByRole('button', { name: '12h' }).waitFor()

  const year = new Date().getFullYear()
  await page.getByRole('button', { name: 'Period' }).first().press('Enter')
  await press('End', 'ArrowUp', 'p', 'p', 'p', 'p', 'Enter') // Previous Year
  expect(await page.getByRole('status').textContent()).toBe(`Jan 01, ${year - 1} – Dec 31, ${year - 1}`)

  await page.getByRole('button', { name: 'End Date' }).first().press('Enter')
  await page.getByRole('gridcell', { selected: true }).focus()
  await press('Shift+PageUp', 'Enter')
  await page.getByRole('button', { name: 'OK' }).press('Enter')
  expect(await page.getByRole('status').textContent()).toBe(`Dec 31, ${year - 2} – Dec 31, ${year - 2}`)
})
