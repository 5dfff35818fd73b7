import { getZoneOffset } from '../../model/dates/dates'
import { createOnce } from '../core/records/createOnce'
import { http } from '../core/http/http'

type Id = number | string | null | undefined

/** Where the new document belongs. */
export interface MakerOptions { parentProjectId?: Id, clientId?: Id, propertyId?: Id }
export interface InvoiceMakerOptions extends MakerOptions {
  /** The document that asks, with its own lines when `includeProject` says so; entries are those of this document. */
  projectId?: Id
  /** An invoice that takes the lines, in place of a new one. */
  addToProjectId?: Id
  startDate?: Date
  endDate?: Date
  /** To whom the new invoice belongs, and whose entries are offered at first. */
  assignee?: Id
  assigneeGroupId?: number | null
  includeProject?: boolean
  /** Begins with the done jobs of the project. */
  includeJobs?: boolean
  includeJobsImages?: boolean
  includeWorkLogs?: boolean
  includeExpenses?: boolean
  includeMileages?: boolean
}

/** The requests of the makers; each answers the id of the new document. */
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
