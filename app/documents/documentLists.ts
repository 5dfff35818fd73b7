import { isEditable } from '../../model/accessRights'
import type { ProjectListEntry } from '../../model/documents/project'
import { ProjectStatus as Status } from '../../model/documents/projectStatus'
import type { UserProfile } from '../../model/user'
import { validateBusinessExists } from '../business/validateBusinessExists'
import type { BubbleName } from '../controls/page/helpBubbles'
import { analyticsService } from '../core/device/analytics'
import { broadcast, hasListener, on } from '../core/events'
import { backHome } from '../core/navigation/navigation'
import { useScreen } from '../core/navigation/screen'
import { pagedList, type ListTab } from '../core/records/pagedList'
import { remembered } from '../core/records/remembered'
import { findText, type TextKey } from '../core/texts/texts'
import { getUserProfile } from '../core/user/profile'
import { validateLogin } from '../core/user/signedIn'
import { memberFilter } from '../team/memberMenu'
import type { TeamQuery } from '../team/teamService'
import type { CreateRequest } from './createDocument'
import { projectService } from './projectService'

type Section = 'estimates' | 'invoices' | 'jobs' | 'projects' | 'requests'

interface DocumentList {
  /** Path of the API request, such as "workorders". */
  type: string
  title: TextKey
  search: TextKey
  empty?: TextKey
  emptyWeb: TextKey
  bubble?: BubbleName
  /** First part of an entry's address: "job" in /job/12. */
  baseUrl: string
  /** Keys under which tab and status filter are remembered; jobs and projects share them. */
  tabKey: string
  statusKey: string
  status: Status
  statuses: Status[]
  create?: {
    label: TextKey, right: Section, request?: CreateRequest
    event: 'new-estimate' | 'new-invoice' | 'new-job' | 'new-project' | 'new-request'
    /** The user must describe their business first, because the recipients read who is asking. */
    needsBusiness?: true
  }
  event?: string
  /** Section for the member filter. Leads have none: they come to the business as a whole. */
  section?: TeamQuery['profileCode']
  hasTemplates?: boolean
}

const {
  All, Draft, Pending, Sent, Failed, Viewed, Accepted, Declined, Invoiced, Archived, Deleted, Overdue, Paid, Unpaid, Refunded, Canceled,
  Todo, InProgress, Done, BidRequested,
} = Status
const tasks = { tabKey: 'ProjectTab', statusKey: 'WorkOrderStatusFilter', status: Done, statuses: [All, Draft, Todo, InProgress, Done, Archived, Deleted] }

/** What differs between the lists of documents. */
export const documentLists = {
  estimates: {
    type: 'estimates', title: 'ESTIMATES.TITLE', search: 'ESTIMATES.SEARCH', emptyWeb: 'ESTIMATES.EMPTYWEB', baseUrl: 'estimate', bubble: 'estimates',
    section: 'estimate', tabKey: 'EstimateTab', statusKey: 'EstimateStatusFilter', status: Accepted,
    statuses: [All, Draft, Pending, Sent, Failed, Viewed, Accepted, Declined, Invoiced, Archived, Deleted],
    create: { label: 'ESTIMATES.NEWESTIMATE', event: 'new-estimate', right: 'estimates' }, event: 'estimates-tab', hasTemplates: true,
  },
  invoices: {
    type: 'invoices', title: 'INVOICES.TITLE', search: 'INVOICES.SEARCH', emptyWeb: 'INVOICES.EMPTYWEB', baseUrl: 'invoice', bubble: 'invoices',
    section: 'invoice', tabKey: 'InvoiceTab', statusKey: 'InvoiceStatusFilter', status: Paid,
    statuses: [All, Draft, Pending, Sent, Failed, Viewed, Overdue, Paid, Unpaid, Refunded, Declined, Canceled, Archived, Deleted],
    create: { label: 'INVOICES.NEWINVOICE', event: 'new-invoice', right: 'invoices' }, event: 'invoices-tab',
  },
  jobs: {
    type: 'workorders', title: 'JOBS.TITLE', search: 'JOBS.SEARCH', emptyWeb: 'JOBS.EMPTYWEB', baseUrl: 'job', bubble: 'jobs', ...tasks,
    section: 'job', create: { label: 'JOB.NEW', event: 'new-job', right: 'jobs' }, event: 'jobs-tab',
  },
  projects: {
    type: 'projects', title: 'PROJECTS.TITLE', search: 'PROJECTS.SEARCH', emptyWeb: 'PROJECTS.EMPTYWEB', baseUrl: 'project/backlog', bubble: 'projects', ...tasks,
    section: 'project', create: { label: 'PROJECT.NEW', event: 'new-project', right: 'projects', request: { page: 'props' } }, event: 'projects-tab',
  },
  leads: {
    type: 'leads', title: 'MENU.LEADS', search: 'LEADS.SEARCH', empty: 'LEADS.EMPTY', emptyWeb: 'LEADS.EMPTY', baseUrl: 'lead',
    tabKey: 'LeadTab', statusKey: 'LeadStatusFilter', status: Accepted, statuses: [All, BidRequested, Viewed, Accepted, Declined],
  },
  requests: {
    type: 'requests', title: 'MENU.REQUESTS', search: 'REQUESTS.SEARCH', empty: 'REQUESTS.EMPTY', emptyWeb: 'REQUESTS.EMPTYWEB', baseUrl: 'request',
    section: 'request', tabKey: 'RequestTab', statusKey: 'RequestStatusFilter', status: All, statuses: [All, Draft, BidRequested, Canceled],
    create: { label: 'REQUESTS.NEW', event: 'new-request', right: 'requests', needsBusiness: true },
  },
} satisfies Record<string, DocumentList>
export type DocumentListName = keyof typeof documentLists

const tabs: Partial<Record<ListTab, TextKey>> = { focus: 'QV.FOCUSED', all: 'QV.ALL', found: 'QV.FILTER' }

/** Controller of the screen of a list of documents. */
export function projectsBaseController(name: DocumentListName) {
  const kind: DocumentList = documentLists[name]
  useScreen({ title: kind.title, back: backHome })
  const tab = remembered<ListTab>(kind.tabKey, 'focus', ['focus', 'all', 'found', 'template'])
  // The tab "Templates" isn't remembered: the next visit starts with what needs attention.
  if (tab.value === 'template') tab.value = 'focus'
  const status = remembered<number>(kind.statusKey, kind.status)
  const members = kind.section && memberFilter(kind.section)
  const list = pagedList<ProjectListEntry>(kind.type, (query) => projectService.getProjects(kind.type, query), {
    tab, status, filters: members?.query,
  })
  on('preferred-store-changed', list.reload)

  const { create } = kind
  return {
    kind, list, status, members,
    statusItems: kind.statuses.map((entry) => ({
      label: findText(`STATUS.${entry}`), selected: () => status.value === entry, callback: () => { status.value = entry },
    })),
    tabs: () => (kind.hasTemplates && (list.lists.template?.items.length || list.tab === 'template')
      ? { ...tabs, template: 'ESTIMATES.ESTIMATETEMPLATE' as const }
      : tabs),
    /** Returns the action of the button "New". Undefined when the user may not create such documents, or nothing listens to the event. */
    newDocument: () => {
      const right = create && getUserProfile()[create.right as keyof UserProfile & Section]
      if (!create || !hasListener(create.event) || !isEditable(right)) return undefined
      const open = () => broadcast(create.event, create.request)
      return create.needsBusiness ? () => validateLogin(() => { validateBusinessExists(open) }) : open
    },
    tabChosen: (chosen: ListTab) => { if (kind.event) analyticsService.sendEvent(kind.event, chosen) },
  }
}
