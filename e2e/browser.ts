import { readdirSync, readFileSync } from 'node:fs'
import { createRequire } from 'node:module'
import { join } from 'node:path'
import { afterAll, afterEach, beforeAll, expect } from 'vitest'
import { chromium, type Browser, type BrowserContext, type BrowserContextOptions, type Page, type Route } from 'playwright'
import { findBrowser, withoutOthers } from '../tools/browser.js'

/** Address of the server to test. `npm test` starts one, and BILDORA_URL can name another, such as that of `npm run dev`. */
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

/** Closes a browser. Route handlers that are still running may fail, as nobody waits for them. */
async function leave(context: BrowserContext) {
  await Promise.all([context, ...context.pages()].map((place) => place.unrouteAll({ behavior: 'ignoreErrors' })))
  await context.close()
}

/** Opens a browser with its own storage and sign-in, as for another person. */
export async function person(options: BrowserContextOptions = desk) {
  const context = await browser.newContext({ baseURL: url, ...options })
  contexts.push(context)
  return context
}

/** Opens an address in a new browser; any uncaught error of the page fails the test. */
export async function open(path = '/', options?: BrowserContextOptions): Promise<Page> {
  return openIn(await person(options), path)
}

/** Opens another tab in a browser. */
export async function openIn(context: BrowserContext, path = '/') {
  const page = await context.newPage()
  page.on('pageerror', (error) => faults.push(error.stack ?? error.message))
  await page.goto(path)
  return page
}

/** Handles requests for the script that contains this text. Its file name is a hash that changes with each build. */
export const routeScript = (context: BrowserContext, text: RegExp, answer: (route: Route) => unknown) => context.route('**/*.js', async (route) => {
  const response = await route.fetch()
  await (text.test(await response.text()) ? answer(route) : route.fulfill({ response }))
})

/** Hides the page while `happens` runs, and shows it again as if a minute had passed, like a phone that was in a pocket. */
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

/** Posts a form to the server without a browser. */
const post = async (path: string, form: Record<string, string>) =>
  (await fetch(`${url}/vostrand/${path}`, { method: 'POST', body: new URLSearchParams(form) })).json()

/** Creates an account and returns its email address. */
export async function newAccount(name = 'member', email = `${name}.${crypto.randomUUID()}@example.com`) {
  await post('api/Account/Register', { Email: email, Password: password, ConfirmPassword: password })
  return email
}

/** Signs in without a browser, and returns the tokens and the user. */
export const tokensOf = (email: string) => post('Token', { grant_type: 'password', client_id: 'bildora', username: email, password })

/** Returns a function for requests without a browser: const ask = await asker(email); await ask('POST', 'client', { name }) */
export async function asker(email: string) {
  const { access_token } = await tokensOf(email)
  return async (method: string, path: string, body?: object) => {
    const answer = await fetch(`${url}/vostrand/api/${path}`, {
      method, body: JSON.stringify(body), headers: { 'Authorization': `Bearer ${access_token}`, 'Content-Type': 'application/json' },
    })
    return JSON.parse(await answer.text() || 'null')
  }
}

/** Opens a browser that is signed in, to a new account unless `email` names one. `stored` has more values for its local storage. */
export async function member(options?: BrowserContextOptions, { email = '', ...stored }: Record<string, string> = {}) {
  const context = await person(options)
  email ||= await newAccount()
  const { access_token: Token, refresh_token: RefreshToken, userId, userName: UserName } = await tokensOf(email)
  await context.addInitScript((values) => {
    for (const [key, value] of Object.entries(values)) localStorage[`ls.${key}`] ??= JSON.stringify(value)
  }, { Token, RefreshToken, UserId: String(userId), UserName, Email: email, ...stored })
  return context
}

/** Returns a picture for a file field: 40 x 30 gray pixels. */
export const photo = (name: string) => ({ name, mimeType: 'image/png', buffer: Buffer.from(wall, 'base64') })
const wall = 'iVBORw0KGgoAAAANSUhEUgAAACgAAAAeCAIAAADRv8uKAAAAPklEQVRIie3VQQ0AMAwCwPl3gAUsYG4ytscl/TdpKHfSPZljcZ06wjXvVAUSlTlIFIvDYrEYLA6LxWK+YvECeHZXKC8XAJUAAAAASUVORK5CYII='

/** Draws a signature in the open dialog and saves it. */
export async function sign(page: Page) {
  const pad = (await page.locator('.sign-capture canvas').first().boundingBox())!
  await page.mouse.move(pad.x + 40, pad.y + 60)
  await page.mouse.down()
  for (let step = 1; step < 12; step++) await page.mouse.move(pad.x + 40 + step * 15, pad.y + 60 + (step % 3) * 25)
  await page.mouse.up()
  await page.getByRole('button', { name: 'Save' }).click()
}

/** Decodes a mail: if it has long paragraphs, its parts are in base64. */
const plain = (mail: string) => mail.replace(/(?<=base64\r\n\r\n)[\w+/=]+(\r\n[\w+/=]+)*/g, (text) => Buffer.from(text, 'base64').toString())

/** Returns the mails to an address, the oldest first. */
export function mailsTo(to: string) {
  const outbox = join(process.env.BILDORA_DATA ?? 'data', 'outbox')
  // Files that are still being written end in .part.
  const files = readdirSync(outbox).filter((file) => !file.endsWith('.part')).sort()
  return files.map((file) => plain(readFileSync(join(outbox, file), 'utf8'))).filter((text) => text.includes(`To: ${to}`))
}

/** Accepts the newest invitation to an address. */
export async function joinTeam(email: string) {
  const key = /joinTeam=([\w-]{43})/.exec(mailsTo(email).at(-1)!.replace(/=\r?\n/g, '').replaceAll('=3D', '='))![1]
  await (await asker(email))('PUT', `team/${key}`)
}

/** Returns the path of the link to a page in the newest mail to an address: linkIn(email, 'unsubscribe') */
export const linkIn = (to: string, page: string) => new URL(new RegExp(`http\\S+/${page}/\\S+`).exec(mailsTo(to).at(-1)!)![0]).pathname

const axe = readFileSync(createRequire(import.meta.url).resolve('axe-core/axe.min.js'), 'utf8')

interface Violation { id: string, nodes: { html: string, failureSummary: string }[] }
declare const window: { axe: { run: (options: object) => Promise<{ violations: Violation[] }> } }

/** Returns the accessibility problems of a page. */
export async function barriersIn(page: Page, rules = {}) {
  await page.evaluate(axe)
  const { violations } = await page.evaluate((options) => window.axe.run(options), { rules, resultTypes: ['violations'], preload: false })
  return violations.flatMap(({ id, nodes }) => nodes.map(({ html, failureSummary }) => `${id}: ${html}\n${failureSummary}`))
}
