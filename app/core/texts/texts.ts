import { shallowRef } from 'vue'
import type { TextKey } from '../../../build/textKeys'
import { version } from '../../../model/version'
import { errorReporter } from '../http/errorReporter'

export type { TextKey }
export type Language = 'en' | 'fr' | 'es'

const texts = shallowRef<Record<string, string>>({})

/** The language that the page shows; none until its texts have arrived. */
export const language = shallowRef<Language>()

const files: Partial<Record<Language, Promise<Record<string, string>>>> = {}
let newest: Language | undefined
/** The texts of all rooms are here, not only those of the frame. */
let isWhole = false
/** The first texts hold those of the screen that opens with them, too. */
let holdScreen = false
/** Something stands on the page without its text. */
let isIncomplete = false
let misses = 0

/** Shows the few texts that the frame of the page needs; the page's head asks for them before this script has arrived. */
export async function useFirstTexts(wanted: Language) {
  newest = wanted
  const early = window.firstTexts
  holdScreen = early?.language === wanted && !!early.holdScreen
  const found = early?.language === wanted && await early.texts.catch(() => undefined)
  if (!found) return useLanguage(wanted)
  if (wanted !== newest || isWhole) return
  texts.value = found
  language.value = wanted
  isIncomplete = false
}

/** What is loaded on first use, together with the texts of all rooms, which come beside the script of the first one. */
export async function withTexts<Module>(load: () => Promise<Module>) {
  if (holdScreen) {
    // Whatever comes after the screen waits for them.
    holdScreen = false
    const module = await load()
    useLanguage(newest!).catch(() => {})
    return module
  }
  const [module] = await Promise.all([load(), newest && useLanguage(newest)])
  return module
}

/** Fetches the texts of a language once and shows them, unless another has been asked for meanwhile. */
export async function useLanguage(wanted: Language) {
  newest = wanted
  const found = files[wanted] ??= fetchTexts(wanted)
  try {
    const all = await found
    if (wanted !== newest || (isWhole && language.value === wanted)) return
    isWhole = true
    // Drawing a page anew that lacks nothing would only keep a slow phone busy.
    if (language.value === wanted && !isIncomplete) Object.assign(texts.value, all)
    else texts.value = all
    language.value = wanted
  } catch (failure) {
    delete files[wanted]
    throw failure
  }
}

async function fetchTexts(wanted: Language): Promise<Record<string, string>> {
  const answer = await fetch(`/translations/${wanted}${window.DEBUG ? '' : `.${version}`}.json?ver=${version}`)
  if (!answer.ok) throw new Error(`No texts in ${wanted}: ${answer.status}`)
  return answer.json()
}

/** The text of a key in the user's language. Templates may use it: it redraws when the language changes. */
export function res(key: TextKey, fallback?: TextKey | ''): string {
  const text = findText(key)
  if (text !== undefined) return text
  if (isWhole && misses++ < 3) errorReporter.errorMsg(`Could not find resource for ${key}`)
  return fallback ? texts.value[fallback] ?? '' : ''
}

/** The text of a key made at run time, if there is one. */
export function findText(key: string): string | undefined {
  const text = texts.value[key]
  isIncomplete ||= text === undefined
  return text
}

/** For what may be a key or already words: titles and buttons of outside callers. */
export const textOr = (keyOrText: string) => findText(keyOrText) ?? keyOrText

/** French sets a no-break space before the colon. */
export const withColon = (text: string) => `${text}${language.value === 'fr' ? '\u00a0' : ''}:`
export const label = (key: TextKey) => withColon(res(key))

/** A sentence around a value: at {n} where the text has it, else the value stands in front. */
export function sentence(key: TextKey, value: string | number) {
  const text = res(key)
  return text.includes('{n}') ? text.replace('{n}', () => String(value)) : `${value} ${text}`
}
