import texts from './texts.json'

export type Language = 'en' | 'fr' | 'es'
export type TextKey = keyof typeof texts

/** What the server itself says to a person: refusals, mails, small pages. {n} takes the value. */
export const say = (language: Language, key: TextKey, value = '') => texts[key][language].replace('{n}', () => value)

/** The first language of the browser's wishes that the server speaks. */
export const preferred = (wishes = '') => (/\b(en|fr|es)\b/i.exec(wishes)?.[0].toLowerCase() ?? 'en') as Language
