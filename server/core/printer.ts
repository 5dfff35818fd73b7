import { createRequire } from 'node:module'
import type { Browser } from 'playwright-core'
import { sql, type Database } from './database'
import { fewAtOnce } from './fewAtOnce'
import { installedBrowser } from './installedBrowser'
import { Refusal } from './refusal'
import { issueToken } from './tokens'

interface Sheet {
  /** A page of this server. */
  address: string
  /** The user as whom the page reads, and in which business, whatever another tab has switched to; a visitor has none. */
  reader?: { user: number, business: number }
  locale: string
  timeZone?: string
  format: 'Letter' | 'A4'
  /** Takes many seconds, for which nobody with a short one should wait. */
  isLong: boolean
}

/** A sheet in the making. Once its page has been opened, `state` says which state of the records it shows. */
interface Making { file: Promise<Buffer>, state?: number }

/** Prints pages of this server with the browser of the machine. It starts with the first one and ends after a minute without work. */
export function printer(db: Database) {
  let browser: Promise<Browser> | undefined
  let idle: NodeJS.Timeout | undefined
  let asked = 0
  const inWork = new Map<string, Making>()
  // A page takes as much memory as a tab.
  const [short, long] = [fewAtOnce(2), fewAtOnce(1)]
  let isClosed = false

  async function start() {
    const executablePath = installedBrowser()
    if (!executablePath) throw new Refusal(503, 'noBrowser')
    // Loaded with the first sheet; npm run dev can't import() once the server runs.
    const { chromium } = createRequire(import.meta.url)('playwright-core') as typeof import('playwright-core')
    // As root and in some containers it starts only without its sandbox. It shows pages of this server alone.
    // It ends with the server, which answers all others first.
    const signals = { handleSIGINT: false, handleSIGTERM: false, handleSIGHUP: false }
    const launch = (chromiumSandbox: boolean) => chromium.launch({ executablePath, chromiumSandbox, ...signals })
    return process.getuid?.() === 0 ? launch(false) : launch(true).catch(() => launch(false))
  }

  /** One that could not start or has crashed is forgotten, so that the next sheet gets another. */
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

  /** Any change counts: a sheet shows the records of many rooms. */
  const stateNow = () => db.get<{ changes: number }>(sql`select total_changes() as changes`)!.changes

  async function print({ address, reader, locale, timeZone, format }: Sheet, open: () => void) {
    if (isClosed) throw new Refusal(503, 'failed')
    const started = await running()
    // Lives long enough for one page, and reads alone.
    const extraHTTPHeaders = reader && { 'print-token': issueToken(db, reader.user, 'print', 60), 'business': String(reader.business) }
    open()
    const context = await started.newContext({ locale, timezoneId: timeZone, serviceWorkers: 'block', extraHTTPHeaders })
    try {
      context.setDefaultTimeout(30_000)
      const { origin } = new URL(address)
      await context.route((url) => url.origin !== origin && url.protocol !== 'data:' && url.protocol !== 'blob:', (route) => route.abort())
      const page = await context.newPage()
      // Says that every picture is waited for, whatever the address.
      await page.addInitScript(() => { window.name = 'pdf' })
      await page.goto(address)
      await page.waitForFunction(() => window.status === '1')
      return await page.pdf({ format, printBackground: true, tagged: true })
    } finally {
      await context.close()
    }
  }

  return {
    /** Ends with the server; who still waits gets nothing. */
    close() {
      isClosed = true
      return end()
    },
    /** Whoever asks for a sheet that is being made gets that one, unless something has changed since its page was opened. */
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
        throw isClosed ? new Refusal(503, 'failed') : failure
      } finally {
        if (inWork.get(key) === making) inWork.delete(key)
        if (!--asked) idle = setTimeout(end, 60_000).unref()
      }
    },
  }
}
