import { ProjectStatus } from '../../model/documents/projectStatus'
import { ProjectType } from '../../model/documents/projectType'
import type { House } from '../core/house'
import { followBilling } from '../documents/billedEntries'
import { billedBy } from '../documents/billedWork'
import { isResumed } from '../documents/documentRules'

const { Deleted, Canceled } = ProjectStatus

/** Updates the status of jobs and estimates when their invoice is deleted, canceled or reopened. */
export function billedJobs(house: House) {
  house.documents.onNewStatus.push(({ id, typeId, status }, former) => {
    const isOff = status === Deleted || status === Canceled
    if (typeId === ProjectType.Invoice && (isOff || isResumed(status, former))) followBilling(house, billedBy(house.db, id))
  })
}
