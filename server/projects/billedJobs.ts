import { ProjectStatus } from '../../model/documents/projectStatus'
import { ProjectType } from '../../model/documents/projectType'
import type { House } from '../core/house'
import { freeWork } from '../documents/billedEntries'
import { estimatesBilledBy, jobsBilledBy } from '../documents/bills'
import { isResumed } from '../documents/documentRules'
import { markInvoiced } from '../documents/newDocument'

const { Deleted, Canceled, Done, Invoiced } = ProjectStatus

/** Updates the status of jobs and estimates when their invoice is deleted, canceled or reopened. */
export function billedJobs(house: House) {
  const { db, documents } = house

  documents.onNewStatus.push(({ id, typeId, status }, former) => {
    if (typeId !== ProjectType.Invoice) return
    if (isResumed(status, former)) billAgain(id)
    if (status === Deleted || status === Canceled) freeWork(house, jobsBilledBy(db, id), estimatesBilledBy(db, id))
  })

  function billAgain(invoice: number) {
    for (const job of jobsBilledBy(db, invoice)) if (documents.get(job)!.status === Done) documents.put(job, { status: Invoiced })
    markInvoiced(house, estimatesBilledBy(db, invoice).filter((estimate) => {
      const { status, formerStatus } = documents.get(estimate)!
      return formerStatus != null && status === formerStatus
    }))
  }
}
