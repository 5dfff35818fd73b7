import { createRequire } from 'node:module'
import type { Browser } from 'playwright-core'
import { sql, type Database } from './database'
import { concurrencyLimit } from './concurrencyLimit'
import { installedBrowser } from './installedBrowser'
import { HttpError } from './httpError'
import { issueToken } from './tokens'

interface Sheet {
  /** A page of this server. */
  address: string
  /** The user who prints the page, and the business in which their page works; visitors have none. */
  reader?: { user: number, business: number }
  locale: string
  timeZone?: string
  format: 'Letter' | 'A4'
  /** Printing takes many seconds: long sheets have a queue of their own, so that short ones don't wait for them. */
  isLong: boolean
}

/** A sheet that is being printed. `state` is the state of the database when its page was opened. */
interface Making { file: Promise<Buffer>, state?: number }

/** Longest time for one page, in seconds. Hundreds of new photos have to be resized for it first. */
const longest = 100

/** Prints pages of this server with an installed browser, which starts with the first page and ends after a minute without work. */
export function printer(db: Database) {
  let browser: Promise<Browser> | undefined
  let idle: NodeJS.Timeout | undefined
  let asked = 0
  const inWork = new Map<string, Making>()
  // Limits how many pages are open at once, since each takes as much memory as a tab of a browser.
  const [short, long] = [concurrencyLimit(2), concurrencyLimit(1)]
  let isClosed = false

  async function start() {
    const executablePath = installedBrowser()
    if (!executablePath) throw new HttpError(503, 'noBrowser')
    // Loaded with the first sheet, and by require(), since import() fails in `npm run dev` once the server runs.
    const { chromium } = createRequire(import.meta.url)('playwright-core') as typeof import('playwright-core')
    // As root and in some containers, the browser starts only without its sandbox. That is safe, since it only shows pages of this server.
    // Signals must not end the browser: the server does so itself when it stops.
    const signals = { handleSIGINT: false, handleSIGTERM: false, handleSIGHUP: false }
    const launch = (chromiumSandbox: boolean) => chromium.launch({ executablePath, chromiumSandbox, ...signals })
    return process.getuid?.() === 0 ? launch(false) : launch(true).catch(() => launch(false))
  }

  /** Returns the running browser, or starts one. After a failed start or a crash, the next sheet starts another one. */
  function running() {
    if (browser) return browser
    const starting = browser = start()
    const forget = () => { if (browser === starting) browser = undefined }
    starting.then((started) => started.on('disconnected', forget), forget)
    return starting
  }

  async function end() {
    const last = browser
    browser = undefined
    clearTimeout(idle)
    await last?.then((started) => started.close(), () => {})
  }

  /** Returns a number that grows with each change in the database, since a sheet shows records of many features. */
  const stateNow = () => db.get<{ changes: number }>(sql`select total_changes() as changes`)!.changes

  async function print({ address, reader, locale, timeZone, format }: Sheet, open: () => void) {
    if (isClosed) throw new HttpError(503, 'failed')
    const started = await running()
    // The token is valid for as long as the page may take, and can only read.
    const extraHTTPHeaders = reader && { 'print-token': issueToken(db, reader.user, 'print', longest), 'business': String(reader.business) }
    open()
    const context = await started.newContext({ locale, timezoneId: timeZone, serviceWorkers: 'block', extraHTTPHeaders })
    try {
      context.setDefaultTimeout(longest * 1000)
      const { origin } = new URL(address)
      await context.route((url) => url.origin !== origin && url.protocol !== 'data:' && url.protocol !== 'blob:', (route) => route.abort())
      const page = await context.newPage()
      // Tells the page that it is printed, so that it waits for all pictures.
      await page.addInitScript(() => { window.name = 'pdf' })
      await page.goto(address)
      await page.waitForFunction(() => window.status === '1')
      return await page.pdf({ format, printBackground: true, tagged: true })
    } finally {
      await context.close()
    }
  }

  return {
    /** Ends the browser when the server stops. Waiting requests are refused. */
    close() {
      isClosed = true
      return end()
    },
    /** Returns a page as PDF. Equal requests share one file, unless the database has changed since its page was opened. */
    async pdf(who: string, sheet: Sheet) {
      const key = JSON.stringify(sheet)
      const last = inWork.get(key)
      if (last && [undefined, stateNow()].includes(last.state)) return last.file
      clearTimeout(idle)
      asked++
      const making: Making = { file: (sheet.isLong ? long : short)(who, () => print(sheet, () => { making.state = stateNow() })) }
      inWork.set(key, making)
      try {
        return await making.file
      } catch (failure) {
        throw isClosed ? new HttpError(503, 'failed') : failure
      } finally {
        if (inWork.get(key) === making) inWork.delete(key)
        if (!--asked) idle = setTimeout(end, 60_000).unref()
      }
    },
  }
}
