import { localeOf, withOrdinal } from '../../model/dates/dateText'
import type { Language } from '../core/texts'

/** Returns a moment as text: Friday, March 13, 2026 at 9:00 AM or vendredi 13 mars 2026 à 9 h 00 */
export const dateInWords = (moment: Date | string, language: Language, timeZone?: string) =>
  withOrdinal(new Intl.DateTimeFormat(localeOf(language), { timeZone, dateStyle: 'full', timeStyle: 'short' }).format(new Date(moment)), language)
