import { language } from '../../core/texts/texts'

/** Returns the name of a part of a date in the user's language: year, mois, hora. */
export const fieldName = (field: 'year' | 'month' | 'day' | 'hour' | 'minute') =>
  new Intl.DisplayNames(language.value, { type: 'dateTimeField' }).of(field)!
