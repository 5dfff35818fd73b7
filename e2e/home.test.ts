import { expect, test } from 'vitest'
import { desk, member, newAccount, open, openIn, password, person, phone } from './browser'

test.each([
  ['desk', desk, '/', 'From the first estimate to the last payment', 'Create your account'],
  ['phone', phone, '/', 'From the first estimate to the last payment', 'Create your account'],
  ['phone, in French', phone, '/fr', 'De la première soumission au dernier paiement', 'Créer votre compte'],
])('a visitor reads the introduction and begins to create an account: %s', async (_, size, path, title, button) => {
  const page = await open(path, size)
  await page.getByRole('heading', { level: 1, name: title }).waitFor()
  expect(await page.title()).toMatch(/ - Bildora$/)
  await page.getByRole('main').getByRole('button', { name: button, exact: true }).click()
  await page.getByRole('dialog').getByLabel(/^(Email|Courriel)$/).waitFor()
})

test('the introduction is shown even if the server doesn\'t respond', async () => {
  const context = await person()
  await context.route('**/api/homecontent*', (route) => route.abort())
  const page = await openIn(context)
  await page.getByRole('button', { name: 'Create your account', exact: true }).waitFor()
})

test('the link of an invitation opens the form for a new account with the email address', async () => {
  const page = await open('/?createAccount=maya@example.com')
  const email = page.getByRole('dialog', { name: 'Create an Account' }).getByLabel('Email')
  await expect.poll(() => email.inputValue()).toBe('maya@example.com')
  expect(new URL(page.url()).search).toBe('')
})

test('a link fills in the sign-in form, and the home screen then shows the date', async () => {
  const page = await open(`/?autoSignIn=${await newAccount()}&password=${password}`)
  expect(page.url()).not.toContain(password)
  await page.getByRole('dialog').getByRole('button', { name: 'Sign In', exact: true }).click()
  await page.getByRole('heading', { level: 1, name: new Date().toLocaleDateString('en', { weekday: 'long', month: 'long', day: 'numeric' }) }).waitFor()
  expect([await page.getByRole('dialog').count(), await page.getByRole('button', { name: 'Create your account', exact: true }).count()]).toEqual([0, 0])
})

test('a link opens an entry of the attention list, and an unknown entry is removed from the address', async () => {
  const context = await person()
  await context.route('**/api/focus', (route) => route.fulfill({ json: { items: [{ focusType: 'news', id: 4, action: 'url:focus' }] } }))
  const page = await openIn(context, '/?focusType=news&focusId=4')
  await page.getByRole('heading', { level: 1, name: 'Focus' }).waitFor()
  await page.goto('/?focusType=news&focusId=5&landing=roof')
  await page.waitForURL('/?landing=roof')
  await page.getByRole('heading', { level: 1, name: 'From the first estimate' }).waitFor()
})

test('coming back to the home screen restores its scroll position, without parameters in the address', async () => {
  const page = await open('/', { viewport: { width: 1280, height: 500 } })
  const menu = page.getByRole('navigation', { name: 'Menu' })
  const place = () => page.evaluate(() => [location.search, scrollY])
  await page.getByRole('main').getByRole('button', { name: 'Create your account', exact: true }).waitFor()
  await page.evaluate(() => scrollTo(0, 200))
  await menu.getByRole('link', { name: 'Focus' }).click()
  await page.getByRole('heading', { level: 1, name: 'Focus' }).waitFor()
  await expect.poll(place).toEqual(['?returnUrl=/', 0])
  await menu.getByRole('link', { name: 'Dashboard' }).click()
  await expect.poll(place).toEqual(['', 200])
})

test('a member who opens the chart at the end of the home screen comes back to it', async () => {
  const page = await openIn(await member(phone))
  const place = () => page.evaluate(() => scrollY)
  await page.getByRole('button', { name: 'Plumber' }).waitFor()
  await page.getByRole('group', { name: /^Invoices \d/ }).waitFor()
  await page.evaluate(() => scrollTo(0, document.body.scrollHeight))
  const before = await place()
  await page.getByRole('heading', { name: String(new Date().getFullYear()) }).click()
  await page.getByRole('heading', { level: 1, name: 'Reports' }).waitFor()
  await page.goBack()
  await expect.poll(place).toBe(before)
})
