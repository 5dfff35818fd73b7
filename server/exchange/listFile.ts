import { stat } from 'node:fs/promises'
import { Worker } from 'node:worker_threads'
import { importColumns, type ImportColumn } from '../../model/exchange'
import texts from '../../model/texts.json'
import { HttpError } from '../core/httpError'
import { translate, type Language, type TextKey } from '../core/texts'

/**
 * A column to import: its places in the file, those whose text replaces an empty cell, how it is read, and the maximum length of a text or
 * size of an amount.
 */
export interface Column {
  type: ImportColumn, places: number[], instead: number[], as: 'text' | 'amount' | 'date' | 'json', most: number, required?: true, isSigned?: true
}
/** A line of the file, with its values in the order of the columns. */
export interface Row { line: number, values: (string | number | null)[] }

/** Why a file can't be read: the key of a text and, if the reason is a single line, what it says about this line. */
interface Fault { why: TextKey, line?: number, type?: ImportColumn, text?: string, most?: number }
const largest = 50_000_000
const portion = 500

/** Returns the name that the page shows for a column. */
export const columnName = (type: ImportColumn | undefined, language: Language) => {
  const { name } = Object.values(importColumns).flat().find(({ id }) => id === type) ?? { name: { text: '' } }
  return 'text' in name ? name.text : (texts as Record<string, Record<Language, string>>)[name.key][language]
}

const columnNames = Object.values(importColumns).flat().flatMap(({ id }) => (['en', 'fr', 'es'] as const).map((language) => columnName(id, language)))

/** Returns the error that says why a file can't be read. */
function refusalOf({ why, line, type, text = '', most = 0 }: Fault, language: Language) {
  if (!line) return new HttpError(why === 'tooLarge' ? 413 : 400, why)
  const number = (value: number) => value.toLocaleString(language)
  const reason = translate(language, why, text || columnName(type, language)).replace('{most}', number(most))
  return new HttpError(400, 'badLine', `${translate(language, 'line', number(line))} ${reason}`)
}

/** Starts a worker thread that reads a file, because a large one takes seconds. Returns the first message of the thread. */
async function answerOf<Answer>(path: string, language: Language, options: object) {
  if ((await stat(path)).size > largest) throw new HttpError(413, 'tooLarge')
  const thread = new Worker(new URL('./fileWorker.js', import.meta.url), {
    env: {}, workerData: { path, columnNames, ...options }, resourceLimits: { maxOldGenerationSizeMb: 1024 },
  })
  const next = <Message>() => new Promise<Message>((resolve, reject) => {
    const fail = (failure: unknown) =>
      reject((failure as { code?: string }).code === 'ERR_WORKER_OUT_OF_MEMORY' ? new HttpError(413, 'tooLarge') : failure)
    thread.removeAllListeners().on('error', fail).once('exit', () => fail(new Error('The reader of files has ended'))).once('message', resolve)
  })
  const answer = await next<Answer & { fault?: Fault }>()
  if (answer.fault) throw refusalOf(answer.fault, language)
  return { answer, thread, next }
}

/** Returns the first lines of a file, split into cells. */
export const firstLines = async (path: string, language: Language) =>
  (await answerOf<{ lines: string[][] }>(path, language, { most: 10 })).answer.lines

interface ReadOptions {
  language: Language, columns: Column[], header?: boolean | null
  /** Whether 3/4 is March 4, if no other date of the file shows it. */
  monthFirst: boolean
}
/** Reads and checks all lines of a file. `file` is a hash of its content, and `portions` returns the lines step by step. */
export async function readList(path: string, { language, columns, header, monthFirst }: ReadOptions) {
  const { answer: { file, count }, thread, next } = await answerOf<{ file: string, count: number }>(path, language, {
    columns, header, monthFirst, isEnglish: language === 'en',
  })
  return {
    file, count,
    async* portions() {
      try {
        for (let left = count; left > 0; left -= portion) {
          thread.postMessage(portion)
          yield await next<Row[]>()
        }
      } finally {
        thread.terminate()
      }
    },
  }
}
