import { expect, test } from 'vitest'
import { open, phone } from './browser'

test('the calculator writes its result into the focused field', async () => {
  const page = await open('/controls.html?only=Calculator')
  const values = async () => JSON.parse((await page.getByRole('status').last().textContent())!)
  const calculator = page.getByRole('dialog', { name: 'Calculator' })
  const openFor = async (label: string) => {
    await page.getByLabel(label, { exact: true }).click()
    await page.getByRole('button', { name: 'Calculator', exact: true }).click()
    await calculator.waitFor()
  }

  // With the mouse, in feet, inches and fractions
  await openFor('Wall')
  const keys = ['Clear', '5', '′ feet', '6', '″ inches', 'Fraction', '1', 'Fraction', '2', '×', '2']
  for (const name of keys) await calculator.getByRole('button', { name, exact: true }).click()
  await calculator.getByRole('button', { name: 'Apply' }).click()
  await calculator.waitFor({ state: 'detached' })
  expect(await page.getByLabel('Wall').inputValue()).toBe("11' 1\"")

  // With the keyboard, into fields of every kind
  for (const label of ['Pieces', 'Amount', 'Saves itself']) {
    await openFor(label)
    await page.keyboard.type('*4')
    await page.keyboard.press('Enter')
    await calculator.waitFor({ state: 'detached' })
  }
  await page.keyboard.press('Tab')
  expect(await values()).toEqual({ height: 3.3782, quantity: 48, price: 50, saved: '12' })
})

test('all keys of the calculator are visible on the smallest phones', async () => {
  const page = await open('/controls.html?only=Calculator', { ...phone, viewport: { width: 360, height: 560 } })
  await page.getByLabel('Wall').tap()
  await page.getByRole('button', { name: 'Calculator', exact: true }).first().tap()
  const calculator = page.getByRole('dialog', { name: 'Calculator' })
  const [last, apply] = [await calculator.getByRole('button', { name: '=' }).boundingBox(), await calculator.getByRole('button', { name: 'Apply' }).boundingBox()]
  expect(last!.y + last!.height).toBeLessThan(apply!.y)
})

test('a phone shows keys for feet, inches and fractions above its keyboard', async () => {
  const page = await open('/controls.html?only=Calculator', phone)
  const wall = page.getByLabel('Wall')
  await wall.tap()
  await wall.fill('7')
  for (const name of ['feet', 'Done']) await page.getByRole('button', { name, exact: true }).tap()
  expect(await wall.inputValue()).toBe("7'")
  expect(await page.getByRole('button', { name: 'Done' }).isVisible()).toBe(false)
})
