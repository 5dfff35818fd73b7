import * as v from 'valibot'
import { ProjectType } from '../../model/documents/projectType'
import { flag, list } from '../../model/record'
import type { Server } from '../core/server'
import { check } from '../core/httpError'
import { isBilled } from '../documents/billedWork'
import { noteSource } from '../documents/madeFrom'
import { makeDocument, startOf } from '../documents/newDocument'
import { DocumentEvent } from '../history/eventLog'
import { agreedLines, agreedSum, commonTax } from './agreedLines'
import { addJobLines, chosenJobs, reference, refuseSameWork, withAddress } from './chosenJobs'

/** `includeItems`: the estimate gets all lines of the jobs, not only a sum for each job. */
const estimateOptions = v.object({
  parentProjectId: reference, clientId: reference, propertyId: reference, includeItems: flag, selectedProjectIds: list(v.number()),
})

/** Adds the route that makes an estimate from jobs. */
export function estimateMaker(server: Server) {
  const { db, route, documents } = server

  route('POST estimatemaker', 'estimates', (ctx) => {
    const { includeItems, selectedProjectIds, ...fields } = check(estimateOptions, ctx.body)
    const jobs = chosenJobs(server, ctx, selectedProjectIds ?? [])
    refuseSameWork(db, jobs, 'sameWorkOffered')
    const tax = commonTax(jobs, startOf(server, ctx.caller).tax)
    const id = makeDocument(server, ctx, { ...fields, typeId: ProjectType.Estimate, currency: jobs.at(0)?.currency, tax })
    addJobLines(server, id, jobs.map((chosen) => {
      const job = withAddress(server, id, chosen)
      const lines = (includeItems ? agreedLines : agreedSum)(job, job.items, tax, jobs.length === 1)
      // An estimate for a job that was already billed offers to do the work again, as new work.
      const isNew = isBilled(db, job.id)
      return { job, lines: isNew ? lines.map((line) => ({ ...line, entries: undefined })) : lines, isSection: !!includeItems }
    }))
    for (const job of jobs) noteSource(db, id, DocumentEvent.JobSource, job.id, true)
    documents.lines.updateTotal(id, documents.get(id)!)
    return { projectId: id }
  })
}
