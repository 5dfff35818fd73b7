import { language } from '../../core/texts/texts'

/** The user's word for a part of a date: year, mois, hora. */
export const fieldName = (field: 'year' | 'month' | 'day' | 'hour' | 'minute') =>
  new Intl.DisplayNames(language.value, { type: 'dateTimeField' }).of(field)!
