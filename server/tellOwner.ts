import { getBaseUrls } from '../model/documents/projectHelper'
import type { Project } from '../model/documents/project'
import type { Frame } from './core/frame'
import { sendMail } from './core/outbox'
import type { Ask } from './core/route'
import { siteOf } from './core/site'
import { say, type TextKey } from './core/texts'
import { inLanguage } from './share'
import { settingsOf } from './user'

/** A mail to whoever sent a document, about what the client did with it. Its link leads to the document. */
export function tellOwner({ db, settings }: Frame, { request }: Ask, project: Project & { id: number, userId: number }, key: TextKey) {
  const { email, lang } = settingsOf(db, project.userId)
  if (!email) return
  const language = lang ?? 'en'
  const subject = say(language, key, project.name ?? '')
  const [page] = getBaseUrls(project) ?? ['estimate']
  const link = siteOf(request, settings.address) + inLanguage(language, `/${page}/${project.id}`)
  sendMail(settings.data, { to: email, subject, text: `${subject}\n\n${link}` })
}
