import { ProjectStatus } from '../../model/documents/projectStatus'
import { ProjectType } from '../../model/documents/projectType'
import type { Server } from '../core/server'
import { followBilling } from '../documents/billedEntries'
import { billedBy } from '../documents/billedWork'
import { isResumed } from '../documents/documentStatus'

const { Deleted, Canceled } = ProjectStatus

/** Updates the status of jobs and estimates when their invoice is deleted, canceled or reopened. */
export function billedJobs(server: Server) {
  server.documents.onNewStatus.push(({ id, typeId, status }, former) => {
    const isOff = status === Deleted || status === Canceled
    if (typeId === ProjectType.Invoice && (isOff || isResumed(status, former))) followBilling(server, billedBy(server.db, id))
  })
}
