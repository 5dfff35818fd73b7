import type { BidRequestInfo } from '../../model/documents/bidRequest'
import type { Project, ProjectListEntry } from '../../model/documents/project'
import type { ProjectReportTotals } from '../../model/documents/projectReport'
import type { ProjectStatus } from '../../model/documents/projectStatus'
import type { ProjectType } from '../../model/documents/projectType'
import type { FormElement } from '../../model/forms/formElement'
import { deepClone } from '../../model/objects'
import { shell } from '../core/navigation/shell'
import type { Lists } from '../core/records/pagedList'
import type { SaveOptions } from '../core/records/savedRecord'
import { http } from '../core/http/http'
import { httpCacheService } from '../core/http/httpCache'
import { fetchUserId } from '../core/http/userId'
import { preferredStoreId, rememberStore } from './preferredStore'

type Id = number | string

export interface DocumentEvent { id: number, createdOn: string, eventType: number, value?: string | null }
/** A document whose work can be billed, with the id of its invoice if there is one; `hasJob`: a job was made from this estimate. */
export interface PaymentSource { id: number, typeId: ProjectType, invoiceProjectId?: number, hasJob?: boolean }
type Types = { typeIds?: ProjectType[] }
/** `seenNotes`: the notes that the user saw before editing them. */
type SentProject = Project & { seenNotes?: string[] }
/** `executeScript` runs the scripts of the document's forms. */
interface DocumentSaveOptions extends SaveOptions { executeScript?: true }

/** Returns the id for requests to save, print, link, export and pay a document: the share id, if it has one. */
export const keyOf = ({ shareId, id }: Project): Id => shareId || id!

/** Returns whether a request failed because another tab or a colleague has sent the document, or already edits its next version. */
export const isOutdated = (failure: unknown) => (failure as { data?: { code?: string } }).data?.code === 'document_sent'

const withTypes = <Query extends Types>({ typeIds, ...query }: Query) => ({ ...query, typeIds: typeIds?.join(',') })

/** Clears the cached copies of a document: it may be cached under both of its ids, and as a template that is filled in ("quaform"). */
function clearCache({ id, shareId }: Project) {
  for (const key of [id, shareId]) if (key) for (const path of ['project', 'quaform']) httpCacheService.clear(`${path}/${key}`)
}

/** Requests for documents of every type. */
export const projectService = {
  async getProjects(listPath: string, query: Types & { projectId?: Id } & object) {
    if (!['estimates', 'invoices'].includes(listPath)) await fetchUserId()
    return http.get<Lists<ProjectListEntry> | undefined>(listPath, { ...withTypes(query), preferredStoreId: preferredStoreId() })
  },
  /** Returns a short entry of a document; an empty record when there is none that the user may see. */
  getProjectItem: (id: Id, query: Types = {}) => http.get<Partial<ProjectListEntry>>(`projectselector/${id}`, withTypes(query)),
  getProject: (id: Id, query?: object) =>
    httpCacheService.get<Project>(`project/${id}`, { preferredStoreId: preferredStoreId(), silent: shell.silent, ...query }).then(rememberStore),
  /** Returns a document with one empty element, to be filled in. */
  getElement: () => projectService.getProject('element').then(deepClone),
  clearCache,

  createProject: (project: Project = {}, query?: object) => http.post<Project>('project', project, query),
  /** Makes the next version of a frozen document, which keeps the id. */
  newProject: (project: Project, seen?: Pick<SaveOptions, 'seenStatus'>) => http.post<Project>('project', project, { overwrite: 1, ...seen }),
  copyProject: (project: Project, requestKey?: string) => http.post<Project>('project', project, { copy: true, requestKey }),
  createProjectFromFactory: (query: { typeId: ProjectType, sourceId?: Id | null, requestKey?: string }, body?: object) =>
    http.post<Project>('projectfactory', body, query),

  /** Saves the fields that `modified` names. Lines and pictures have requests of their own. */
  updateProject({ items, images, scene, estimatedCost, ...project }: SentProject, modified: string[], how: DocumentSaveOptions = {}) {
    const { keepalive, ...more } = how
    const query = { modified: modified.join('|'), ...more }
    return http.send<Project>({ url: `project/${keyOf(project)}`, method: 'PUT', body: project, query, keepalive })
      .then(({ data }) => data)
      .finally(() => clearCache(project))
  },
  deleteProject: (id: Id) => http.delete(`project/${id}`),

  /**
   * Adds a filled template to a document. With `elementId`, it replaces that element and its lines. `seen` is that element as the user has
   * loaded it: answers that others have changed since then are kept.
   */
  projectMerge: (target: Id, template: Project & { seen?: FormElement }, elementId?: Id | null, requestKey?: string) =>
    http.post<{ element: FormElement, elementId: number }>(`projectmerge/${target}`, template, { elementId, requestKey })
      .finally(() => clearCache({ id: target })),

  getEventLog: (id: Id) => http.get<DocumentEvent[]>(`eventlog/${id}`),
  loadEventsByType: (type: number, take: number) => http.get<DocumentEvent[]>('eventlog', { type, take }),
  getDescriptionHistory: () => http.get<{ descriptions: { id: number, description: string }[] }>('descriptionhistory'),
  selectedDescriptionHistoryItem: (id: number) => http.post(`descriptionhistory/${id}`, {}, { used: true }),

  loadProjectJobs: (id: Id, query?: object) => http.get<Lists<ProjectListEntry>>(`projectjobs/${id}`, query),
  moveJob: (move: { id: number, afterId: number | null }) => http.post('movejob', move),
  getProjectReport: (id: Id) => http.get<ProjectReportTotals>(`projectreport/${id}`),
  getPaymentSourceProjects: (id: Id) =>
    http.get<{ projectList: PaymentSource[] }>(`paymentsourceprojects/${id}`),

  getBidRequest: (id: Id) => http.get<BidRequestInfo>(`request/${id}`),
  updateBidRequest: (info: BidRequestInfo) => http.put<BidRequestInfo>('request', info),
  completeBidRequest: (info: BidRequestInfo & { businessId?: number | null, clientId?: number | null }) => http.post('request', info),
  acceptBidRequest: (id: Id) => http.post<{ responseProjectId?: number }>(`bid/${id}`),
  declineBidRequest: (id: Id) => http.delete(`bid/${id}`),
  /** Answers a bid that the business has received: `status` is Accepted or Declined. */
  answerBidResponse: (project: Project, status: ProjectStatus) =>
    http.put('bidresponse', { projectId: keyOf(project), status }, { seenStatus: project.status }),
}
