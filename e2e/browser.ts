import { readdirSync, readFileSync } from 'node:fs'
import { createRequire } from 'node:module'
import { join } from 'node:path'
import { afterAll, afterEach, beforeAll, expect } from 'vitest'
import { chromium, type Browser, type BrowserContext, type BrowserContextOptions, type Page, type Route } from 'playwright'
import { findBrowser, withoutOthers } from '../tools/browser.js'

/** The product under test: npm test starts one; BILDORA_URL names another, such as the one of npm run dev. */
export const url = process.env.BILDORA_URL ?? 'http://localhost:8080'

export const phone = { viewport: { width: 390, height: 844 }, hasTouch: true, isMobile: true }
export const desk = { viewport: { width: 1280, height: 800 } }

let browser: Browser
let contexts: BrowserContext[] = []
let faults: string[] = []

beforeAll(async () => {
  browser = await chromium.launch({ executablePath: findBrowser(), args: ['--disable-quic', '--disable-component-update', withoutOthers(url)] })
})
afterEach(async () => {
  await Promise.all(contexts.map(leave))
  contexts = []
  const seen = faults
  faults = []
  expect(seen, 'uncaught errors in the page').toEqual([])
})
afterAll(() => browser.close())

/** What still answers a request in place of the server may fail from here on: nobody waits for it. */
async function leave(context: BrowserContext) {
  await Promise.all([context, ...context.pages()].map((place) => place.unrouteAll({ behavior: 'ignoreErrors' })))
  await context.close()
}

/** A browser of its own, as another person would have: its own storage and sign-in. */
export async function person(options: BrowserContextOptions = desk) {
  const context = await browser.newContext({ baseURL: url, ...options })
  contexts.push(context)
  return context
}

/** Opens an address in a new browser; any uncaught error of the page fails the test. */
export async function open(path = '/', options?: BrowserContextOptions): Promise<Page> {
  return openIn(await person(options), path)
}

/** One more tab of a browser. */
export async function openIn(context: BrowserContext, path = '/') {
  const page = await context.newPage()
  page.on('pageerror', (error) => faults.push(error.stack ?? error.message))
  await page.goto(path)
  return page
}

/** Lets a test answer for the script that holds a text: its name is a hash. */
export const routeScript = (context: BrowserContext, text: RegExp, answer: (route: Route) => unknown) => context.route('**/*.js', async (route) => {
  const response = await route.fetch()
  await (text.test(await response.text()) ? answer(route) : route.fulfill({ response }))
})

/** The phone is in a pocket for a minute while something happens. */
export async function inPocket(page: Page, happens: () => Promise<unknown>) {
  const see = (hidden: boolean) => page.evaluate((isHidden) => {
    const past = Date.now()
    if (!isHidden) Date.now = () => past + 60_000
    Object.defineProperty(document, 'hidden', { configurable: true, value: isHidden })
    document.dispatchEvent(new Event('visibilitychange'))
  }, hidden)
  await see(true)
  await happens()
  await see(false)
}

export const password = 'Ladder-and-brush-7'

/** Asks the server without a browser. */
const post = async (path: string, form: Record<string, string>) =>
  (await fetch(`${url}/vostrand/${path}`, { method: 'POST', body: new URLSearchParams(form) })).json()

/** A new account; answers its address. */
export async function newAccount(name = 'member', email = `${name}.${crypto.randomUUID()}@example.com`) {
  await post('api/Account/Register', { Email: email, Password: password, ConfirmPassword: password })
  return email
}

/** The tokens and the user of a new sign-in. */
export const tokensOf = (email: string) => post('Token', { grant_type: 'password', client_id: 'bildora', username: email, password })

/** Asks the server for an account, without a browser: const ask = await asker(email); await ask('POST', 'client', { name }) */
export async function asker(email: string) {
  const { access_token } = await tokensOf(email)
  return async (method: string, path: string, body?: object) => {
    const answer = await fetch(`${url}/vostrand/api/${path}`, {
      method, body: JSON.stringify(body), headers: { 'Authorization': `Bearer ${access_token}`, 'Content-Type': 'application/json' },
    })
    return JSON.parse(await answer.text() || 'null')
  }
}

/** A browser whose user is signed in, to a new account unless one is named. `stored` takes the place of what it would remember of that. */
export async function member(options?: BrowserContextOptions, { email = '', ...stored }: Record<string, string> = {}) {
  const context = await person(options)
  email ||= await newAccount()
  const { access_token: Token, refresh_token: RefreshToken, userId, userName: UserName } = await tokensOf(email)
  await context.addInitScript((values) => {
    for (const [key, value] of Object.entries(values)) localStorage[`ls.${key}`] ??= JSON.stringify(value)
  }, { Token, RefreshToken, UserId: String(userId), UserName, Email: email, ...stored })
  return context
}

/** A file for a field of pictures: 40 x 30 pixels of grey. */
export const photo = (name: string) => ({ name, mimeType: 'image/png', buffer: Buffer.from(wall, 'base64') })
const wall = 'iVBORw0KGgoAAAANSUhEUgAAACgAAAAeCAIAAADRv8uKAAAAPklEQVRIie3VQQ0AMAwCwPl3gAUsYG4ytscl/TdpKHfSPZljcZ06wjXvVAUSlTlIFIvDYrEYLA6LxWK+YvECeHZXKC8XAJUAAAAASUVORK5CYII='

/** Writes a signature into the pad that is open. */
export async function sign(page: Page) {
  const pad = (await page.locator('.sign-capture canvas').first().boundingBox())!
  await page.mouse.move(pad.x + 40, pad.y + 60)
  await page.mouse.down()
  for (let step = 1; step < 12; step++) await page.mouse.move(pad.x + 40 + step * 15, pad.y + 60 + (step % 3) * 25)
  await page.mouse.up()
  await page.getByRole('button', { name: 'Save' }).click()
}

/** The parts of a mail with long paragraphs are encoded. */
const plain = (mail: string) => mail.replace(/(?<=base64\r\n\r\n)[\w+/=]+(\r\n[\w+/=]+)*/g, (text) => Buffer.from(text, 'base64').toString())

/** The mails to somebody, the oldest first. */
export function mailsTo(to: string) {
  const outbox = join(process.env.BILDORA_DATA ?? 'data', 'outbox')
  return readdirSync(outbox).sort().map((file) => plain(readFileSync(join(outbox, file), 'utf8'))).filter((text) => text.includes(`To: ${to}`))
}

/** The page that a link in the newest mail to somebody leads to. */
export const linkIn = (to: string, page: string) => new URL(new RegExp(`http\\S+/${page}/\\S+`).exec(mailsTo(to).at(-1)!)![0]).pathname

const axe = readFileSync(createRequire(import.meta.url).resolve('axe-core/axe.min.js'), 'utf8')

interface Violation { id: string, nodes: { html: string, failureSummary: string }[] }
declare const window: { axe: { run: (options: object) => Promise<{ violations: Violation[] }> } }

/** What keeps somebody from reading or using a page. */
export async function barriersIn(page: Page, rules = {}) {
  await page.evaluate(axe)
  const { violations } = await page.evaluate((options) => window.axe.run(options), { rules, resultTypes: ['violations'], preload: false })
  return violations.flatMap(({ id, nodes }) => nodes.map(({ html, failureSummary }) => `${id}: ${html}\n${failureSummary}`))
}
