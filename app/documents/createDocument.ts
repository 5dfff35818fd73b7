import type { Project } from '../../model/documents/project'
import { ProjectStatus } from '../../model/documents/projectStatus'
import { ProjectType } from '../../model/documents/projectType'
import { analyticsService } from '../core/device/analytics'
import { authPersistence } from '../core/device/authPersistence'
import { showError } from '../core/dialogs/errors'
import { confirm } from '../core/dialogs/messages'
import { underWait } from '../core/dialogs/waits'
import { changeQuery, navigateTo, show404 } from '../core/navigation/navigation'
import { stillWanted } from '../core/navigation/screen'
import { createOnce } from '../core/records/createOnce'
import { res } from '../core/texts/texts'
import { newInvoiceWanted } from './newInvoiceWanted'
import { keyOf, projectService } from './projectService'

export interface CreateRequest {
  project?: Project
  /** Page of the new document to open, such as "props"; "/" opens the main page. */
  page?: string
  typeId?: ProjectType
  /** Sends `copy` along. The server doesn't need it: when `project` has an id, it always copies the pictures, too. */
  copy?: boolean
  /** The user saw no invoice for `project`. If a colleague has just made one, the server returns that one instead of a second. */
  isFirst?: boolean
  /** Called with the new document; without it, the document is opened. */
  succeeded?: (project: Project) => void
  failed?: (failure: unknown) => void
}

declare module '../core/events' {
  interface Events {
    'new-estimate': CreateRequest | undefined
    'new-invoice': CreateRequest | undefined
    'new-form': CreateRequest | undefined
    'new-request': CreateRequest | undefined
    'new-bid-response': CreateRequest | undefined
    'new-job': CreateRequest | undefined
    'new-material-list': CreateRequest | undefined
    'new-project': CreateRequest | undefined
    'copy-project': CreateRequest | undefined
  }
}

interface Kind {
  path: string
  /** Fields that a new document of this kind always gets, whatever `project` says. */
  fields: (request: CreateRequest) => Project
  /** The address keeps the id of the parent project, so that "back" leads there. */
  inProject?: true
  event?: string
  page?: string
}

const plain = { isInvoice: false, isOrder: false, issueDate: null }
const task = { ...plain, isTask: true, status: ProjectStatus.Draft }

const kinds = {
  estimate: {
    path: 'estimate', inProject: true, event: 'create_estimate',
    fields: ({ project }) => ({
      ...plain, isTask: false, typeId: ProjectType.Estimate, customType: authPersistence.getEstimateCustomType(),
      ...project?.typeId === ProjectType.WorkJob && { name: null },
    }),
  },
  invoice: {
    path: 'invoice', inProject: true, event: 'create_invoice',
    fields: () => ({ ...plain, isTask: false, typeId: ProjectType.Invoice, isInvoice: true }),
  },
  form: { path: 'estimate', fields: () => ({ ...plain, typeId: ProjectType.Form }) },
  request: {
    path: 'request', inProject: true, event: 'create_request',
    fields: ({ typeId = ProjectType.BidRequest }) => ({ ...plain, typeId, status: ProjectStatus.BidRequested }),
  },
  job: { path: 'job', inProject: true, event: 'create_job', fields: () => ({ ...task, typeId: ProjectType.WorkJob }) },
  materialList: {
    path: 'material-list', inProject: true, event: 'create_material_list', fields: () => ({ ...task, typeId: ProjectType.MaterialList }),
  },
  project: {
    path: 'project', event: 'create_project', page: 'props',
    fields: () => ({ ...plain, isTask: false, typeId: ProjectType.Project, status: ProjectStatus.Todo }),
  },
} satisfies Record<string, Kind>

/** Stores a new document, then passes it to `succeeded` or, without that, opens it. */
async function create(store: () => Promise<Project>, request: CreateRequest, open: (created: Project) => void, event?: string) {
  const { succeeded, failed } = request
  const isWanted = stillWanted()
  try {
    const created = await underWait(store)
    if (succeeded) succeeded(created)
    else if (isWanted()) open(created)
    if (event) analyticsService.sendEvent(event)
  } catch (failure) {
    if ((failure as { data?: { banned?: boolean } }).data?.banned) show404({ banned: 'true' })
    else if (failed) failed(failure)
    else showError(failure, { retry: () => create(store, request, open, event) })
  }
}

function createKind(name: keyof typeof kinds, request: CreateRequest = {}) {
  const { path, fields, inProject, event, page }: Kind = kinds[name]
  const project = { ...request.project, ...fields(request) }
  const segment = request.page ?? page
  const once = createOnce()
  const fromJob = name === 'invoice' && request.project?.typeId === ProjectType.WorkJob
  const store = () => once((requestKey) => (fromJob
    ? projectService.createProjectFromFactory({ typeId: ProjectType.Invoice, sourceId: request.project!.id, requestKey })
    : projectService.createProject(project, { requestKey, copy: request.copy || undefined, isFirst: request.isFirst || undefined })))
  return create(store, request, ({ id, parentProjectId }) => {
    if (inProject) changeQuery('parentprojectid', parentProjectId ?? null, false)
    navigateTo([`/${path}`, segment === '/' ? undefined : segment, id].filter(Boolean).join('/'))
  }, event)
}

export const newEstimate = (request?: CreateRequest) => createKind('estimate', request)
export async function newInvoice(request?: CreateRequest) {
  const { project } = request ?? {}
  if (project?.typeId !== ProjectType.WorkJob || await newInvoiceWanted(project)) await createKind('invoice', request)
}
export const newForm = (request?: CreateRequest) => createKind('form', request)
export const newRequest = (request?: CreateRequest) => createKind('request', request)
export const newJob = (request?: CreateRequest) => createKind('job', request)
export const newMaterialList = (request?: CreateRequest) => createKind('materialList', request)
export const newProject = (request?: CreateRequest) => createKind('project', request)

/** Opens the user's bid for a request, or creates it when there is none yet. */
export async function newBidResponse(request: CreateRequest = {}) {
  const project = request.project ?? {}
  try {
    const { responseProjectId } = await underWait(() => projectService.acceptBidRequest(keyOf(project))) ?? {}
    const once = createOnce()
    const answer = { ...project, ...plain, typeId: ProjectType.BidResponse }
    await create(
      () => (responseProjectId
        ? projectService.getProject(responseProjectId)
        : once((requestKey) => projectService.createProject(answer, { requestKey }))),
      request,
      ({ id }) => navigateTo(['/estimate', request.page === '/' ? undefined : request.page, id].filter(Boolean).join('/')),
    )
  } catch (failure) {
    const { message, redirectUrl } = (failure as { data?: { message?: string, redirectUrl?: string } }).data ?? {}
    if (!message || !redirectUrl) return showError(failure)
    if (await confirm({ caption: res('QV.CONFIRM'), msg: message, yesText: 'QV.OK', noText: 'QV.CANCEL' })) location.assign(redirectUrl)
  }
}

const paths: { [type in ProjectType]?: string } = {
  [ProjectType.Invoice]: 'invoice', [ProjectType.WorkJob]: 'job', [ProjectType.BidRequest]: 'request',
}

export function copyProject(request: CreateRequest = {}) {
  const once = createOnce()
  const store = () => once((requestKey) => projectService.copyProject(request.project ?? {}, requestKey))
  return create(store, request, ({ id, typeId, parentProjectId }) => {
    changeQuery('parentprojectid', parentProjectId ?? null, false)
    navigateTo(`/${paths[typeId!] ?? 'estimate'}/${id}`)
  })
}
