import { getZoneOffset } from '../../model/dates/dates'
import { createOnce } from '../core/records/createOnce'
import { http } from '../core/http/http'

type Id = number | string | null | undefined

/** Where the new document belongs. */
export interface MakerOptions { parentProjectId?: Id, clientId?: Id, propertyId?: Id }
export interface InvoiceMakerOptions extends MakerOptions {
  /** The document that asks, with its own lines when `includeProject` says so. */
  projectId?: Id
  includeProject?: boolean
  /** Begins with the done jobs of the project. */
  includeJobs?: boolean
  includeJobsImages?: boolean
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
