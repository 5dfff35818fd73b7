import type { Page } from 'playwright'
import { expect, test } from 'vitest'
import { asker, mailsTo, newAccount, open, openIn, password, person, phone, tokensOf } from './browser'

async function signIn(page: Page, email: string, secret = password) {
  const dialog = page.getByRole('dialog', { name: 'Sign In' })
  await dialog.getByLabel('Email').fill(email)
  await dialog.getByLabel('Password').fill(secret)
  await dialog.getByLabel('Password').press('Enter')
}

const headerOf = (page: Page) => page.getByRole('navigation', { name: 'Menu' })

/** Sends a request as the user or guest of the page. */
const ask = (page: Page, method: string, url: string, body?: object) => page.evaluate(async ([method, url, body]) => {
  const stored = (key: string) => JSON.parse(localStorage[`ls.${key}`] || '""')
  const identity: Record<string, string> = stored('Token') ? { Authorization: `Bearer ${stored('Token')}` } : { 'Guest-Auth': stored('Guest-Auth') }
  const answer = await fetch(`/vostrand/api/${url}`, { method, headers: { ...identity, 'Content-Type': 'application/json' }, body })
  return answer.json()
}, [method, url, body && JSON.stringify(body)] as const)

test('a guest corrects the marked fields, creates an account, and keeps what was entered before', async () => {
  const page = await open()
  await page.waitForFunction(() => localStorage['ls.Guest-Auth'])
  await ask(page, 'PUT', 'user', { firstName: 'Maya' })

  await page.getByRole('banner').getByRole('button', { name: 'Sign In' }).click()
  await page.getByRole('button', { name: 'Create an Account' }).click()
  const dialog = page.getByRole('dialog', { name: 'Create an Account' })
  const [email, first, second] = [dialog.getByLabel('Email'), dialog.getByLabel('Password', { exact: true }), dialog.getByLabel('Confirm Password')]
  await second.press('Enter')
  await dialog.getByText('Enter your email.').waitFor()
  await email.fill('maya@kilbride')
  await first.fill(password)
  await second.fill('something else')
  await second.press('Enter')
  await dialog.getByText('The two passwords are not the same.').waitFor()
  const marks = [email, first, second].map((field) => field.evaluate((input) => [
    input.getAttribute('aria-invalid'), document.getElementById(input.getAttribute('aria-describedby')!)?.textContent, input === document.activeElement,
  ]))
  expect(await Promise.all(marks)).toEqual([
    ['true', 'Enter a valid email address.', true], ['false', 'At least 8 characters', false], ['true', 'The two passwords are not the same.', false],
  ])

  const address = `maya.${Date.now()}@example.com`
  await email.fill(address)
  await second.fill(password)
  await second.press('Enter')
  await headerOf(page).getByText(address).waitFor()
  expect(await dialog.count()).toBe(0)
  expect(await ask(page, 'GET', 'user')).toMatchObject({ firstName: 'Maya' })
})

test('a user who has forgotten the password gets a mail, chooses a new password and signs in', async () => {
  const email = await newAccount('noor')
  const page = await open('/', phone)
  await page.getByRole('button', { name: 'Menu' }).tap()
  await headerOf(page).getByRole('button', { name: 'Sign In' }).tap()
  await signIn(page, email, 'not this one')
  await page.getByText('The email or password is incorrect.').waitFor()

  await page.getByRole('button', { name: 'I lost my password' }).tap()
  const send = page.getByRole('button', { name: 'Send' })
  expect(await page.getByLabel('Email').inputValue()).toBe(email)
  await page.getByLabel('Email').fill('noor@')
  expect(await send.isDisabled()).toBe(true)
  await page.getByLabel('Email').fill(email)
  await send.tap()
  await page.getByText('Please check your emails for the following steps.').waitFor()

  await page.goto(/http\S+/.exec(mailsTo(email)[0])![0])
  await page.getByLabel('Password', { exact: true }).fill('Brush-and-ladder-8')
  await page.getByLabel('Confirm Password').fill('Brush-and-ladder-8')
  await page.getByRole('button', { name: 'Save' }).tap()
  await page.getByRole('link', { name: 'Open Bildora' }).tap()
  await page.getByRole('button', { name: 'Menu' }).tap()
  await headerOf(page).getByRole('button', { name: 'Sign In' }).tap()
  await signIn(page, email, 'Brush-and-ladder-8')
  await page.getByRole('button', { name: 'Menu' }).tap()
  await headerOf(page).getByText(email).waitFor()
})

test('a user who isn\'t signed in can do that on the page of a record, and then sees it in all tabs', async () => {
  const email = await newAccount('maya')
  const { id } = await (await asker(email))('POST', 'client', { name: 'Adaeze Okafor' })
  const page = await open(`/client/${id}`, phone)
  const other = await openIn(page.context(), `/client/${id}`)
  const list = await openIn(page.context(), '/clients')
  await page.getByRole('main').getByRole('button', { name: 'Sign In' }).tap()
  await signIn(page, email)
  for (const tab of [page, other]) await tab.getByRole('heading', { name: 'Adaeze Okafor' }).waitFor()
  await list.getByText('Adaeze Okafor').waitFor()
})

test('two users of one browser see no data of each other, in any tab', async () => {
  const [maya, noor] = [await newAccount('maya'), await newAccount('noor')]
  const context = await person()
  const [page, other] = [await openIn(context, '/login-error?error=Your%20provider%20does%20not%20know%20you.'), await openIn(context)]
  await page.getByText('Your provider does not know you.').waitFor()
  expect(new URL(page.url()).search).toBe('')
  await other.getByRole('banner').getByRole('button', { name: 'Sign In' }).click()
  await signIn(page, maya)
  await headerOf(other).getByText(maya).waitFor()
  expect(await other.getByRole('dialog').count()).toBe(0)

  await other.goto('/settings/account')
  await other.getByRole('main').getByRole('button', { name: 'Log Out' }).click()
  await other.getByRole('dialog').getByRole('button', { name: 'Log Out' }).click()
  await page.getByRole('banner').getByRole('button', { name: 'Sign In' }).click()
  expect(await page.evaluate(() => JSON.stringify(localStorage))).not.toContain('maya')
  await signIn(page, noor)
  await headerOf(other).getByText(noor).waitFor()
})

test('the token of a sign-in provider is only accepted in the tab where the sign-in began', async () => {
  const email = await newAccount('maya')
  const context = await person()
  const { access_token } = await tokensOf(email)
  const back = `/complete-signin.html?returnUrl=https://example.com/#access_token=${access_token}`

  const page = await openIn(context, back)
  await page.getByRole('banner').getByRole('button', { name: 'Sign In' }).waitFor()
  expect([page.url(), await page.evaluate(() => localStorage['ls.Token'])]).toEqual([new URL('/', page.url()).href, undefined])

  await page.evaluate(() => { sessionStorage['signing-in'] = '1' })
  await page.goto(back)
  await page.waitForURL('/')
  expect(await ask(page, 'GET', 'Account/UserInfo')).toMatchObject({ email })
})
