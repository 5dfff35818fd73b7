import * as v from 'valibot'
import { ProjectType } from '../../model/documents/projectType'
import { flag, list, optionalNumber } from '../../model/record'
import type { MemberContext } from '../core/route'
import type { Server } from '../core/server'
import { check, notFound, HttpError } from '../core/httpError'
import { setPayer } from '../documents/billingUpdates'
import { billingOf, invoiceWith, isBilled } from '../documents/billedWork'
import { addOutsideSections, billEntries, entriesOptions, hasEntries } from './billEntries'
import { chosenJobs, reference, refuseSameWork, type ChosenJob } from './chosenJobs'
import { addJobs, newInvoice } from './invoiceFromJobs'

/**
 * - `projectId`: the job or project whose screen was open. With `includeProject`, the invoice bills this job.
 * - `addToProjectId`: an existing invoice, which gets the lines.
 * - `isFirst`: the user saw no invoice for this job.
 */
const invoiceOptions = v.object({
  addToProjectId: reference, projectId: reference, parentProjectId: reference, clientId: reference, propertyId: reference,
  assignee: v.nullish(v.pipe(v.union([v.string(), v.number()]), v.transform(String))), assigneeGroupId: optionalNumber,
  includeProject: flag, includeJobs: flag, selectedJobsIds: list(v.number()), includeJobsImages: flag, isFirst: flag,
  ...entriesOptions.entries,
})
export type InvoiceOptions = v.InferOutput<typeof invoiceOptions>

/** Adds the route that makes an invoice from jobs, hours, expenses and mileages, or adds these to an invoice. */
export function invoiceMaker(server: Server) {
  const { db, route, documents, payments } = server

  route('POST invoicemaker', 'invoices', (ctx) => {
    const options = check(invoiceOptions, ctx.body)
    const openedId = options.includeProject ? options.projectId : null
    const chosen = chosenJobs(server, ctx, [openedId, ...(options.includeJobs && options.selectedJobsIds) || []])
    const openedJob = chosen.find(({ id }) => id === openedId)
    // A colleague has made the first invoice in the meantime.
    if (options.isFirst && openedJob && isBilled(db, openedJob.id)) return { projectId: invoiceWith(db, openedJob.id) }

    const { jobs, billed } = options.excludeInvoiced ? unbilled(chosen) : { jobs: chosen, billed: [] }
    const existing = options.addToProjectId ? draftInvoice(ctx, options.addToProjectId) : undefined
    const isWhole = !existing && jobs.length === 1 && !billed.length
    const billing = { jobs, openedJob, billed, onlyJob: isWhole ? jobs[0] : undefined }
    const id = existing?.id ?? newInvoice(server, ctx, options, billing)
    addJobs(server, ctx, id, options, billing)

    // Comes after addJobs(), so that hours which a job contains aren't billed twice.
    const entries = billEntries(server, ctx, options, documents.get(id)!)
    // This error also undoes the new invoice.
    if ((chosen.length || hasEntries(options)) && !jobs.length && !entries.length) throw new HttpError(400, 'invoicedAlready')
    addOutsideSections(server, id, entries)
    documents.lines.updateTotal(id, documents.get(id)!)
    setPayer(server, id)
    payments.takeOver(id)
    if (!existing) payments.closeDeposit(id)
    return { projectId: id }
  })

  function draftInvoice(ctx: MemberContext, id: number) {
    const invoice = documents.changeable(ctx, id)
    if (invoice.typeId !== ProjectType.Invoice) throw notFound()
    return invoice
  }

  /** Returns the jobs that have work to bill, and those of their lines that are billed already. */
  function unbilled(chosen: ChosenJob[]) {
    const jobs = chosen.filter(({ id }) => !isBilled(db, id))
    refuseSameWork(db, jobs, 'sameWork')
    return { jobs, billed: jobs.flatMap(({ id }) => billingOf(db, id).lines) }
  }
}
