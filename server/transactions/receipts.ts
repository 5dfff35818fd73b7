import { join } from 'node:path'
import { Worker } from 'node:worker_threads'
import sharp from 'sharp'
import type { ReceiptAnalysis } from '../../model/transactions'
import { timeZoneOf } from '../auth/user'
import { sql } from '../core/database'
import { isMonthFirst } from '../core/days'
import { concurrencyLimit } from '../core/concurrencyLimit'
import type { Server } from '../core/server'
import { notFound, HttpError } from '../core/httpError'
import { readRows, type ReceiptRow } from './receiptText'

/** The page waits a minute for the answer. Slow computers need much of it for a photo that lies on its side. */
const longestSeconds = 50
const idleSeconds = 60

/** Adds the route that reads photos of receipts. The worker thread needs 250 MB, so it ends after a minute without work. */
export function receipts({ route, db, settings, closing }: Server) {
  const inTurn = concurrencyLimit(1)
  let thread: Worker | undefined
  let idle: NodeJS.Timeout | undefined

  function end() {
    clearTimeout(idle)
    thread?.terminate()
    thread = undefined
  }
  closing.push(end)

  async function running() {
    clearTimeout(idle)
    if (thread) return thread
    // With `stdout` and `stderr`, messages of the thread stay out of the server's log.
    const started = thread = new Worker(new URL('./receiptWorker.js', import.meta.url), { env: {}, stdout: true, stderr: true })
    started.unref()
    await answerOf(started)
    return started
  }

  async function read(path: string, rotation: number, until: number) {
    const { data, info } = await sharp(path, { failOn: 'none' }).autoOrient().rotate(rotation, { background: 'white' })
      .resize({ width: 1600, height: 2400, fit: 'inside', withoutEnlargement: true }).flatten({ background: 'white' })
      .greyscale().normalise().toColourspace('b-w').raw().toBuffer({ resolveWithObject: true })
    const timer = setTimeout(end, until - Date.now())
    try {
      const worker = await running()
      worker.postMessage({ pixels: data, width: info.width, height: info.height })
      return await answerOf(worker) as { rows: ReceiptRow[], slope: number }
    } catch (failure) {
      end()
      throw failure
    } finally {
      clearTimeout(timer)
      idle = setTimeout(end, idleSeconds * 1000).unref()
    }
  }

  async function rowsOf(path: string, rotation: number, until: number) {
    const { rows, slope } = await read(path, rotation, until)
    const degrees = Math.atan(slope) * 180 / Math.PI
    // Slanted letters are often misread, so the photo is straightened and read again.
    return Math.abs(degrees) < 3 ? rows : (await read(path, rotation - degrees, until)).rows
  }

  route('GET analyze/expense', 'expenses', async ({ who, caller, language, query: { uploadId } }) => {
    const upload = db.get<{ file: number, rotation: number }>(sql`
      select file, rotation from upload where id = ${uploadId} and workspace = ${caller.workspace} and ext = '.jpg'`)
    if (!upload) throw notFound()
    const monthFirst = language === 'en' && isMonthFirst(timeZoneOf(db, caller.user))
    const path = join(settings.data, 'uploads', String(upload.file), 'original')
    return inTurn(who, async () => {
      const until = Date.now() + longestSeconds * 1000
      let straight: ReceiptAnalysis | undefined
      // A phone that is held flat above a table doesn't know which side is up, so all four are tried.
      for (const turn of [0, 90, 270, 180]) {
        const found = readRows(await rowsOf(path, upload.rotation + turn, until), { today: new Date(), monthFirst })
        if (found.date || found.grandTotal) return found
        straight ??= found
        if (Date.now() > until - longestSeconds * 500) break
      }
      return straight
    })
  })
}

/** Returns the next message of a thread. Rejects if the thread ends first, because it was stopped or ran out of memory. */
const answerOf = (worker: Worker) => new Promise((resolve, reject) => {
  const fail = () => reject(new HttpError(503, 'failed'))
  worker.removeAllListeners().on('error', fail).once('exit', fail).once('message', resolve)
})
