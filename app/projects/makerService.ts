import { getZoneOffset } from '../../model/dates/dates'
import { createOnce } from '../core/records/createOnce'
import { http } from '../core/http/http'

type Id = number | string | null | undefined

/** Parent project, client and property of the new document. */
export interface MakerOptions { parentProjectId?: Id, clientId?: Id, propertyId?: Id }
export interface InvoiceMakerOptions extends MakerOptions {
  /** The document from which the dialog was opened. Only its entries are offered; `includeProject` also adds its own lines. */
  projectId?: Id
  /** Id of an existing invoice that gets the lines; without it, a new invoice is made. */
  addToProjectId?: Id
  startDate?: Date
  endDate?: Date
  /** The assignee of the new invoice. At first, only entries of this member are offered. */
  assignee?: Id
  assigneeGroupId?: number | null
  includeProject?: boolean
  /** Includes the finished jobs of the project at first. */
  includeJobs?: boolean
  includeJobsImages?: boolean
  includeWorkLogs?: boolean
  includeExpenses?: boolean
  includeMileages?: boolean
}

/** Requests that make an estimate or an invoice. Each resolves to the id of that document. */
export function makerService() {
  const once = createOnce()
  const post = (path: string, body: object) => once(async (requestKey) => {
    const { projectId } = await http.post<{ projectId: number }>(path, { zoneOffset: getZoneOffset(new Date()), ...body }, { requestKey })
    return projectId
  })
  return {
    postEstimateMaker: (body: object) => post('estimatemaker', body),
    postInvoiceMaker: (body: object) => post('invoicemaker', body),
  }
}
