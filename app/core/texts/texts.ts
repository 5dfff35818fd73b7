import { shallowRef } from 'vue'
import type { TextKey } from '../../../build/textKeys'
import { version } from '../../../model/version'
import { errorReporter } from '../http/errorReporter'

export type { TextKey }
export type Language = 'en' | 'fr' | 'es'

const texts = shallowRef<Record<string, string>>({})

/** The language that the page shows; undefined until its texts are loaded. */
export const language = shallowRef<Language>()

const files: Partial<Record<Language, Promise<Record<string, string>>>> = {}
let newest: Language | undefined
/** The texts of all features are loaded, not only those of app bar and menu. */
let isWhole = false
/** The first texts include those of the first screen, which therefore needn't wait for the texts of all features. */
let holdScreen = false
/** Something was drawn before its text was loaded. */
let isIncomplete = false
let misses = 0

/** Shows the texts of app bar and menu. index.html requests them before this script is loaded. */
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

/** Loads a module on first use. The first call also loads the texts of all features. */
export async function withTexts<Module>(load: () => Promise<Module>) {
  if (holdScreen) {
    // Only the first screen has its texts already. All modules loaded later wait for the texts of all features.
    holdScreen = false
    const module = await load()
    useLanguage(newest!).catch(() => {})
    return module
  }
  const [module] = await Promise.all([load(), newest && useLanguage(newest)])
  return module
}

/** Loads the texts of a language, once, and shows them, unless another language has been chosen meanwhile. */
export async function useLanguage(wanted: Language) {
  newest = wanted
  const found = files[wanted] ??= fetchTexts(wanted)
  try {
    const all = await found
    if (wanted !== newest || (isWhole && language.value === wanted)) return
    isWhole = true
    // If no text was missing, the new texts are added without redrawing the page, because that takes long on slow phones.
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

/** Returns the text of a key in the user's language. Reactive: templates are redrawn when the language changes. */
export function res(key: TextKey, fallback?: TextKey | ''): string {
  const text = findText(key)
  if (text !== undefined) return text
  if (isWhole && misses++ < 3) errorReporter.errorMsg(`Could not find resource for ${key}`)
  return fallback ? texts.value[fallback] ?? '' : ''
}

/** Returns the text of a key that is put together at run time, or undefined if there is none. */
export function findText(key: string): string | undefined {
  const text = texts.value[key]
  isIncomplete ||= text === undefined
  return text
}

/** Returns the text if the argument is a known key, else the argument itself. */
export const textOr = (keyOrText: string) => findText(keyOrText) ?? keyOrText

/** Adds a colon; in French with a no-break space before it. */
export const withColon = (text: string) => `${text}${language.value === 'fr' ? '\u00a0' : ''}:`
export const label = (key: TextKey) => withColon(res(key))

/** Puts a value into a text: at {n} if the text contains it, else in front of the text. */
export function sentence(key: TextKey, value: string | number) {
  const text = res(key)
  return text.includes('{n}') ? text.replace('{n}', () => String(value)) : `${value} ${text}`
}
