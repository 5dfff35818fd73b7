import { settingsOf, userInfo } from '../../auth/user'
import type { Database } from '../../core/database'
import type { Ask } from '../../core/route'
import type { Language } from '../../core/texts'

/** Who reads a template: in a language, and in feet or metres. */
export interface Reader { language: Language, inMetres: boolean }

/** What the house remembers for which readers a template is. */
export const readerKey = ({ language, inMetres }: Reader) => (inMetres ? `${language}, metres` : language)

/** Builders in Canada measure in feet, too, unless they have chosen otherwise. */
export function readerOf(db: Database, { caller, language }: Ask): Reader {
  if (!caller) return { language, inMetres: false }
  const { unitSystem } = settingsOf(db, caller.user)
  const { country = 'us' } = userInfo(db, caller.user)
  return { language, inMetres: unitSystem ? unitSystem === 'international' : !['us', 'canada'].includes(country) }
}
