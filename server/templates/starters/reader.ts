import { settingsOf, userInfo } from '../../auth/user'
import type { Database } from '../../core/database'
import type { RequestContext } from '../../core/route'
import type { Language } from '../../core/texts'

/** The reader of a template: their language, and whether they measure in metres or feet. */
export interface Reader { language: Language, inMetres: boolean }

/** Returns the key for the readers of a template, as stored in the table `starter`: "fr", or "fr, metres". */
export const readerKey = ({ language, inMetres }: Reader) => (inMetres ? `${language}, metres` : language)

/** Returns how a caller reads templates. Without a chosen unit, callers in the USA and Canada get feet. */
export function readerOf(db: Database, { caller, language }: RequestContext): Reader {
  if (!caller) return { language, inMetres: false }
  const { unitSystem } = settingsOf(db, caller.user)
  const { country = 'us' } = userInfo(db, caller.user)
  return { language, inMetres: unitSystem ? unitSystem === 'international' : !['us', 'canada'].includes(country) }
}
