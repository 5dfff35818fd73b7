import texts from './texts.json'

export type Language = 'en' | 'fr' | 'es'
export type TextKey = keyof typeof texts

/**
 * What the server itself says to a person: refusals, mails, small pages. {n} takes the value, as one line: a name in a mail must not
 * look like a text of its own.
 */
export const say = (language: Language, key: TextKey, value = '') => texts[key][language].replace('{n}', () => value.replace(/\s+/g, ' '))

/** The first language of the browser's wishes that the server speaks. */
export const preferred = (wishes = '') => (/\b(en|fr|es)\b/i.exec(wishes)?.[0].toLowerCase() ?? 'en') as Language
