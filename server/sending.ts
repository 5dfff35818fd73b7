import { getBaseUrls } from '../model/documents/projectHelper'
import { ProjectStatus } from '../model/documents/projectStatus'
import { ProjectType } from '../model/documents/projectType'
import { ShareAction, shareRequestRecord, type ShareRequest } from '../model/documents/shareAction'
import { emailValidator } from '../model/emailValidator'
import type { House } from './core/house'
import { check, Refusal } from './core/refusal'
import type { Ask, MemberAsk } from './core/route'
import { freezesWhenSent } from './documentRules'
import type { StoredDocument } from './documentStore'
import { DocumentEvent, noteEvent } from './eventLog'
import { tellFeedOfDocument } from './feeds'
import { likelyAddresses } from './likelyAddresses'
import { mailToClient, pageLink, textToClient } from './share'

/** How documents leave the business: by link, on paper, by mail and by text message. */
export function sending(house: House) {
  const { db, clients, documents, shareActions } = house
  const on = (action: ShareAction, work: (ask: MemberAsk, project: StoredDocument, wish: ShareRequest) => object | void) => {
    shareActions.set(action, (ask) => {
      const wish = check(shareRequestRecord, ask.body)
      const project = documents.current(ask, wish.id)
      const answer = work(ask as MemberAsk, project, wish)
      return { id: project.id, shareId: documents.get(project.id)!.shareId, ...answer }
    })
  }

  /** The page that the client opens. */
  const pageOf = (ask: Ask, project: StoredDocument) =>
    `/${getBaseUrls(project)?.at(-1) ?? 'estimate-preview'}/${documents.share(ask, project.id)}`

  on(ShareAction.Permalink, (ask, project) => {
    const url = pageLink(house, ask, pageOf(ask, project))
    leave(house, project, ProjectStatus.Pending)
    noteEvent(db, project.id, DocumentEvent.LinkShared)
    return { url }
  })
  on(ShareAction.GetPermalink, (ask, project) => (project.shareId ? { url: pageLink(house, ask, pageOf(ask, project)) } : {}))
  on(ShareAction.Print, (_ask, project) => {
    leave(house, project, ProjectStatus.Pending)
    noteEvent(db, project.id, DocumentEvent.Printed)
  })

  on(ShareAction.Email, (ask, project, wish) => {
    const { email, subject, body, urlLabel } = wish
    mailToClient(house, ask, { email: email ?? '', subject: subject ?? '', body: body ?? '', urlLabel, path: pageOf(ask, project) })
    send(ask, project, DocumentEvent.SentByEmail, email, wish.updateEmailPhone ? { email } : undefined)
  })
  on(ShareAction.SMS, (ask, project, wish) => {
    const { phone, body } = wish
    textToClient(house, ask, { phone: phone ?? '', body: body ?? '', path: pageOf(ask, project) })
    send(ask, project, DocumentEvent.SentBySms, phone, wish.updateEmailPhone ? { tel1: phone } : undefined)
  })
  on(ShareAction.SMS_App, (ask, project, { phone, updateEmailPhone }) => {
    const url = pageLink(house, ask, pageOf(ask, project))
    send(ask, project, DocumentEvent.SentBySms, phone, updateEmailPhone && phone ? { tel1: phone } : undefined)
    return { url }
  })
  on(ShareAction.EmailWithValidation, (_ask, _project, { email }) => {
    const addresses = (email ?? '').split(/[;,]/).map((address) => address.trim()).filter(Boolean)
    if (!addresses.length || !addresses.every(emailValidator.isValid)) throw new Refusal(400, 'badEmail')
    return { suggestions: addresses.length === 1 ? likelyAddresses(addresses[0]) : [] }
  })

  /** Receipts and reminders go with the link when the document has one; they change nothing about it. */
  const byMail = (event?: DocumentEvent) => (ask: MemberAsk, project: StoredDocument, { email, subject, body, urlLabel }: ShareRequest) => {
    mailToClient(house, ask, { email: email ?? '', subject: subject ?? '', body: body ?? '', urlLabel, path: project.shareId && pageOf(ask, project) })
    if (event) noteEvent(db, project.id, event, email)
  }
  const byText = (event?: DocumentEvent) => (ask: MemberAsk, project: StoredDocument, { phone, body }: ShareRequest) => {
    textToClient(house, ask, { phone: phone ?? '', body: body ?? '', path: project.shareId && pageOf(ask, project) })
    if (event) noteEvent(db, project.id, event, phone)
  }
  on(ShareAction.PaymentReceiptEmail, byMail())
  on(ShareAction.PaymentReceiptSMS, byText())
  on(ShareAction.SendOverdueReminderEmail, byMail(DocumentEvent.ReminderSent))
  on(ShareAction.SendOverdueReminderSMS, byText(DocumentEvent.ReminderSent))

  /** Before accounting takes a document, and before a client signs it. */
  shareActions.set(ShareAction.Freeze, (ask) => {
    const { id } = check(shareRequestRecord, ask.body)
    const project = documents.get(documents.read(ask, id).id)!
    if (documents.isOwn(ask, project.id)) documents.current(ask, id)
    if (!project.isFrozen && freezesWhenSent(project)) {
      documents.put(project.id, { isFrozen: true })
      noteEvent(db, project.id, DocumentEvent.Frozen)
    }
    return { id: project.id, shareId: project.shareId }
  })

  function send(ask: MemberAsk, project: StoredDocument, event: DocumentEvent, to: string | null | undefined, contact?: object) {
    if (contact && project.clientId) clients.put(project.clientId, contact)
    leave(house, project, project.typeId === ProjectType.BidResponse ? ProjectStatus.Bidded : ProjectStatus.Sent)
    if (!ask.caller.signedIn) throw new Refusal(401, 'signInAgain')
    noteEvent(db, project.id, event, to)
    tellFeedOfDocument(house, documents.get(project.id)!)
  }
}

/** What the client gets stays as it was sent. Work in progress goes on. */
export function leave({ documents }: House, project: StoredDocument, status: ProjectStatus) {
  if (!freezesWhenSent(project)) return
  documents.put(project.id, { isFrozen: true, ...project.status === ProjectStatus.Draft && { status } })
}
