import type { Project } from '../../model/documents/project'
import { ShareAction, type ShareRequest } from '../../model/documents/shareAction'
import { http } from '../core/http/http'
import { preferredStoreId } from './preferredStore'
import { keyOf } from './projectService'

export interface ShareAnswer { id?: number, shareId?: string, url?: string, suggestions?: string[] }

const share = (request: ShareRequest, requestKey?: string) =>
  http.post<ShareAnswer>('share', { preferredStoreId: preferredStoreId(), ...request }, { requestKey })

/** Owners use the document's own id, everybody else the share id that they were given. */
const freezeKey = (project: Project) => (project.owned ? project.id : keyOf(project))
const kindOf = ({ isInvoice, isTask }: Project) => (isInvoice ? 'invoice' : isTask ? 'workorder' : 'estimate')

type Message = Pick<ShareRequest, 'action' | 'email' | 'phone' | 'updateEmailPhone' | 'subject' | 'body' | 'urlLabel'>

/** Requests to send a document by email or text message, to share it by a link, and to print it. */
export const sendingService = {
  sendByEmail: ({ id }: Project, message: Message, requestKey?: string) => {
    const { action = ShareAction.Email, email, updateEmailPhone, subject, body, urlLabel } = message
    return share({ id, action, email, updateEmailPhone, subject, body, urlLabel }, requestKey)
  },
  sendSms: ({ id }: Project, { action = ShareAction.SMS, phone, updateEmailPhone, body }: Message, requestKey?: string) =>
    share({ id, action, phone, updateEmailPhone, body }, requestKey),
  /** Prepares a text message that the user's phone sends itself. The response contains the link. */
  sendBySMS: (project: Project, { action = ShareAction.SMS_App, phone, updateEmailPhone = true, body }: Message) =>
    share({ id: keyOf(project), action, phone, updateEmailPhone, body }),
  createPermalink: (project: Project) => share({ id: keyOf(project), action: ShareAction.Permalink }),
  getPermalink: (project: Project) => share({ id: keyOf(project), action: ShareAction.GetPermalink }),
  print: (project: Project) => share({ id: keyOf(project), action: ShareAction.Print }),
  freeze: (project: Project) => share({ id: freezeKey(project), action: ShareAction.Freeze }),

  /** Downloads the document as a PDF. `print` also freezes it, as if it had been sent; `preview` doesn't change it. */
  async pdf(project: Project, output: 'print' | 'preview') {
    const { downloadFile } = await import('../core/http/fileDownloader')
    const store = preferredStoreId()
    await downloadFile(`export/${output}/${kindOf(project)}.pdf`, {
      projectId: keyOf(project), freeze: false, preferredStoreId: store === -1 ? undefined : store, sendNotification: output === 'print',
    })
  },
}
