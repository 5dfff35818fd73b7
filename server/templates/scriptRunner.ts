import { availableParallelism } from 'node:os'
import { Worker } from 'node:worker_threads'
import type { ElementData } from '../../model/forms/formData'
import { concurrencyLimit } from '../core/concurrencyLimit'
import { HttpError } from '../core/httpError'

/** The lines that a script has added, and the fields that it has changed in the form. `false` means that a value was removed. */
export interface ScriptResult { form: ElementData, items: ElementData[] }
type Answer = ScriptResult | { error: string }

/**
 * Runs the scripts of templates. They aren't trusted: each one runs in a separate thread, which is ended if the script takes too long, and
 * a caller can only run one at a time. Callers whose last script was stopped share some of the threads, so that others don't wait for them.
 */
export function scriptRunner({ milliseconds = 1000, idleSeconds = 30 } = {}) {
  const idle = new Map<Worker, NodeJS.Timeout>()
  const threads = Math.max(3, Math.min(4, availableParallelism() - 1))
  const [oneEach, pass, slowPass] = [Infinity, Math.ceil(threads / 2), Math.floor(threads / 2)].map(concurrencyLimit)
  const slow = new Set<string>()

  async function thread() {
    const [rested] = idle.keys()
    if (rested) {
      clearTimeout(idle.get(rested))
      idle.delete(rested)
      return rested
    }
    const worker = new Worker(new URL('./scriptWorker.js', import.meta.url), {
      env: {}, stdout: true, stderr: true, resourceLimits: { maxOldGenerationSizeMb: 128 },
    })
    worker.unref()
    if (!await answerOf(worker)) throw new Error('The engine of the templates could not start')
    return worker
  }

  async function attempt(who: string, script: string, form: ElementData) {
    const worker = await thread()
    let isLate = false
    const timer = setTimeout(() => {
      isLate = true
      worker.terminate()
    }, milliseconds)
    worker.postMessage({ script, form })
    const answer = await answerOf(worker)
    clearTimeout(timer)
    if (!answer) {
      slow.add(who)
      throw new HttpError(400, isLate ? 'scriptTooLong' : 'scriptTooLarge')
    }
    slow.delete(who)
    idle.set(worker, setTimeout(() => {
      idle.delete(worker)
      worker.terminate()
    }, idleSeconds * 1000).unref())
    if ('error' in answer) throw explained(answer.error, script, form)
    return { ...answer, items: Object.values(answer.items) }
  }

  return (who: string, script: string, form: ElementData): Promise<ScriptResult> =>
    oneEach(who, () => (slow.has(who) ? slowPass : pass)(who, () => attempt(who, script, form)))
}

export type RunScript = ReturnType<typeof scriptRunner>

/** Returns the next answer of a thread, or undefined if the thread ends without one. */
const answerOf = (worker: Worker) => new Promise<Answer | undefined>((resolve) => {
  worker.removeAllListeners().on('error', () => {}).once('exit', () => resolve(undefined)).once('message', resolve)
})

function explained(error: string, script: string, form: ElementData) {
  if (error === 'not enough memory') return new HttpError(400, 'scriptTooLarge')
  const [, number, message] = /^script:(\d+): (.*)/s.exec(error) ?? []
  if (!number) return new HttpError(400, 'scriptFailed', error)
  const place = { line: Number(number) }
  // Forms are calculated while they are filled in, so the cause is often a missing answer. The message then names its question.
  const isMissing = /(arithmetic|compare|concatenate|number expected).* nil/.test(message)
  const name = isMissing && (unanswered(script.split('\n')[place.line - 1], form) ?? /'(\w+)'\)/.exec(message)?.[1])
  return name ? new HttpError(400, 'scriptNoAnswer', `${number}: "${name}"`, place) : new HttpError(400, 'scriptLine', `${number}: ${message}`, place)
}

/** Returns the first question without an answer that a line of a script reads, as in form.width.value. */
function unanswered(line: string, form: ElementData) {
  for (const [, path] of line.matchAll(/\bform\.([\w.]+)\.value\b/g)) {
    const element = path.split('.').reduce<ElementData | undefined>((data, name) => data?.[name] as ElementData | undefined, form)
    if (element && element.value == null) return element.name
  }
}

declare module '../core/server' {
  interface Server { /** Runs the script of a template. */ runScript: RunScript }
}
