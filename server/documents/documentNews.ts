import { NotificationTopic } from '../../model/notifications'
import type { Project } from '../../model/documents/project'
import { getBaseUrls } from '../../model/documents/projectHelper'
import { sectionOf } from '../../model/documents/projectRight'
import { ProjectStatus } from '../../model/documents/projectStatus'
import { isOffer, ProjectType } from '../../model/documents/projectType'
import { notifyMembers } from '../business/notifications'
import type { Topic } from '../business/notificationSettings'
import { sql } from '../core/database'
import { dayIn, laterDay } from '../core/days'
import type { ServerCore } from '../core/server'
import type { RequestContext } from '../core/route'
import { translate, type Language, type TextKey } from '../core/texts'
import { workspaceOf } from '../core/workspaceOf'

type Known = Project & { id: number, userId: number, dueOn?: string | null }
type News = [topic: Topic, text: TextKey] | undefined

const { Estimate, Invoice, WorkJob } = ProjectType
const { Accepted, Declined, Overdue, InProgress, Done, Blocked, Invoiced } = ProjectStatus

/** The notifications for a new status, by type of document. */
const steps: { [type in ProjectType]?: { [status in ProjectStatus]?: News } } = {
  [Invoice]: { [Overdue]: [NotificationTopic.Overdue, 'invoiceOverdue'] },
  [WorkJob]: {
    [InProgress]: [NotificationTopic.JobInProgress, 'jobInProgress'], [Done]: [NotificationTopic.JobDone, 'jobDone'],
    [Blocked]: [NotificationTopic.JobBlocked, 'jobBlocked'],
  },
}
const answers: { [status in ProjectStatus]?: News } = {
  [Accepted]: [NotificationTopic.EstimateAcceptedDeclined, 'accepted'], [Declined]: [NotificationTopic.EstimateAcceptedDeclined, 'declined'],
}

/** Tells whether an invoice is overdue for more than a week: then it was entered late, and nobody is notified. */
const isOldNews = ({ status, dueOn }: Known) => status === Overdue && !!dueOn && dueOn < laterDay(dayIn(new Date()), -7)

function stepOf(ctx: RequestContext | undefined, { typeId, status }: Known): News {
  // Without `ctx`, a payment has accepted the estimate, and the payment has its own notification.
  if (ctx && isOffer(typeId) && answers[status!]) return answers[status!]
  return steps[typeId ?? Estimate]?.[status ?? ProjectStatus.Draft]
}

/** Tells whether a job counts as assigned. A draft doesn't: its name, client and lines may still be missing. */
const isHandedOut = ({ status }: Pick<Project, 'status'>) => (status ?? ProjectStatus.Draft) !== ProjectStatus.Draft
function isGiven(old: Partial<Known> | undefined, next: Known) {
  const { typeId, assignee, assigneeGroupId } = next
  return typeId === WorkJob && isHandedOut(next) && (
    (!!assignee && String(assignee) !== String(old?.assignee)) || (!!assigneeGroupId && assigneeGroupId !== old?.assigneeGroupId))
}

/** Tells the members of the business what somebody has done with a document. `former`: the job before it was assigned to others. */
export function notifyOfDocument(
  core: ServerCore, ctx: RequestContext | undefined, project: Known, topic: Topic,
  text: (language: Language, name: string) => string, former?: Known,
) {
  const { id, name, typeId, clientId, frozenClientId, userId, assignee, assigneeGroupId } = project
  const isAssignment = topic === NotificationTopic.JobAssigned
  const client = core.db.get<{ name: string | null }>(sql`select data ->> 'name' as name from client where id = ${frozenClientId ?? clientId}`)?.name
  notifyMembers(core, ctx, {
    topic, workspace: workspaceOf(core.db, sql`project`, id), section: sectionOf(typeId)!,
    about: { userId: isAssignment ? undefined : userId, assignee, assigneeGroupId },
    known: former && { assignee: former.assignee, assigneeGroupId: former.assigneeGroupId },
    // Without a name and a client, "Job done: " becomes "Job done".
    text: (language) => text(language, name || client || '').replace(/\s*:\s*$/, ''),
    client,
    path: `/${getBaseUrls(project)?.[0] ?? 'estimate'}/${id}`,
    query: { openEventType: 20, openProjectId: id },
  })
}

/** Notifies the members when a document has a new status or a job a new assignee. */
export function documentNews(core: ServerCore, ctx: RequestContext | undefined, old: Known | undefined, next: Known) {
  const former = old && isHandedOut(old) ? old : undefined
  if (isGiven(former, next)) {
    notifyOfDocument(core, ctx, next, NotificationTopic.JobAssigned, (language, name) => translate(language, 'jobAssigned', name), former)
  }
  // A job that leaves the status Invoiced, because its invoice was deleted, was already reported as done.
  const isNew = old && old.status !== next.status && old.status !== Invoiced && !isOldNews(next)
  const news = isNew ? stepOf(ctx, next) : undefined
  if (news) notifyOfDocument(core, ctx, next, news[0], (language, name) => translate(language, news[1], name))
}

/** Notifies the members when a client opens a document for the first time. */
export function notifyViewed(core: ServerCore, ctx: RequestContext, project: Known) {
  const isInvoice = project.typeId === Invoice
  notifyOfDocument(core, ctx, project, isInvoice ? NotificationTopic.InvoiceViewed : NotificationTopic.EstimateViewed,
    (language, name) => translate(language, isInvoice ? 'invoiceViewed' : 'estimateViewed', name))
}
