import texts from './texts.json'

export type Language = 'en' | 'fr' | 'es'
export type TextKey = keyof typeof texts

/**
 * Returns a text of the server, for error messages, mails and small pages. {n} becomes `value` on a single line: a name must not look like
 * a text of its own in a mail.
 */
export const translate = (language: Language, key: TextKey, value = '') => texts[key][language].replace('{n}', () => value.replace(/\s+/g, ' '))

/** Returns the first supported language of an Accept-Language header, else English. */
export const preferred = (wishes = '') => (/\b(en|fr|es)\b/i.exec(wishes)?.[0].toLowerCase() ?? 'en') as Language
