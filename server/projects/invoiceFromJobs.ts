import { isItemGroup } from '../../model/documents/itemHelper'
import { DepositMode } from '../../model/documents/paymentSchedule'
import type { Project } from '../../model/documents/project'
import { getDepositAmount } from '../../model/documents/projectHelper'
import { ProjectType } from '../../model/documents/projectType'
import type { Server } from '../core/server'
import type { MemberContext } from '../core/route'
import { updateInvoicedStatus } from '../documents/billingUpdates'
import { billedBy, estimatesOf, paidEstimates } from '../documents/billedWork'
import { ownReferences } from '../documents/changeRules'
import { noteSource } from '../documents/madeFrom'
import { makeDocument, startOf } from '../documents/newDocument'
import { scheduleCopy } from '../documents/paymentSchedules'
import { billWhole } from '../documents/work'
import { DocumentEvent, noteEvent } from '../history/eventLog'
import { agreedLines, commonTax, withoutMargin } from './agreedLines'
import { hasEntries } from './billEntries'
import { addJobLines, withAddress, type ChosenJob } from './chosenJobs'
import type { InvoiceOptions } from './invoiceMaker'

/** The jobs that an invoice bills. */
interface Billing {
  jobs: ChosenJob[]
  /** The job whose screen was open. Its lines need no section with its name. */
  openedJob?: ChosenJob
  /** The lines of these jobs that other invoices already bill. */
  billed: number[]
  /** Set if a new invoice bills only this job, with all of its lines. */
  onlyJob?: ChosenJob
}

/** Tells whether the invoice gets the sections of its job. */
const keepsSections = ({ openedJob, onlyJob }: Billing) => !!onlyJob && onlyJob === openedJob && onlyJob.items.some(isItemGroup)

/**
 * Creates an invoice without lines. Decides which project, client, property, currency and taxes the invoice has, and whether it takes over
 * the deposit, payment schedule and sections of its job.
 */
export function newInvoice(server: Server, ctx: MemberContext, options: InvoiceOptions, billing: Billing) {
  const { documents } = server
  const { jobs, onlyJob } = billing
  // The job or project whose screen was open, unless the caller may not see it.
  const opened = documents.get(ownReferences(server, ctx, { parentProjectId: options.projectId }).parentProjectId)
  const { tax } = startOf(server, ctx.caller)
  const id = makeDocument(server, ctx, {
    typeId: ProjectType.Invoice, assignee: options.assignee, assigneeGroupId: options.assigneeGroupId,
    parentProjectId: options.parentProjectId ?? (opened?.typeId === ProjectType.Project ? opened.id : opened?.parentProjectId),
    // Without a client here, the invoice maker sets the client of the billed work at the end.
    clientId: options.clientId ?? opened?.clientId,
    propertyId: options.propertyId ?? opened?.propertyId,
    currency: jobs.at(0)?.currency,
    // The usual markup and discount of the business don't apply to hours, expenses and mileages.
    tax: commonTax(jobs, hasEntries(options) ? withoutMargin(tax) : tax, !!onlyJob),
    design: keepsSections(billing) ? onlyJob?.design : undefined,
  })
  if (onlyJob) documents.put(id, agreedPayments(server, onlyJob))
  return id
}

/** Returns the deposit and payment schedule of a job. The deposit is a fixed amount: a percentage would also count for billed hours. */
function agreedPayments({ db, documents }: Server, { id, requestDeposit, depositMode, deposit, paymentSchedule }: ChosenJob): Project {
  const { estimatedCostWithTax } = documents.lines.total(id)
  return {
    paymentSchedule: scheduleCopy(db, paymentSchedule),
    ...requestDeposit && {
      requestDeposit, depositMode: DepositMode.Amount,
      deposit: getDepositAmount({ requestDeposit, depositMode, deposit, estimatedCostWithTax }),
    },
  }
}

/**
 * Adds jobs to a new or existing invoice. Decides which of their lines and pictures the invoice takes over, which work it bills, and which
 * estimates have payments that count on it.
 */
export function addJobs(server: Server, ctx: MemberContext, id: number, options: InvoiceOptions, billing: Billing) {
  const { db, documents, uploads } = server
  const { workspace, user } = ctx.caller
  const { jobs, openedJob, billed, onlyJob } = billing
  const { tax } = documents.get(id)!
  const formerEstimates = estimatesOf(db, id)
  addJobLines(server, id, jobs.map((job) => {
    // The agreed price of a line can depend on the other lines, so billed lines are removed afterwards.
    const named = withAddress(server, id, job)
    const agreed = keepsSections(billing) ? job.items : agreedLines(named, job.items, tax, job === onlyJob)
    const lines = agreed.filter((line) => !billed.includes(Number(line.id)))
    const estimates = paidEstimates(db, job)
    return {
      job: named, isSection: job !== openedJob,
      lines: lines.map((line) => ({ ...line, entries: [...line.entries ?? [], ...estimates] })),
    }
  }))
  for (const job of jobs) {
    if (job === openedJob) billWhole(db, id, job.id)
    if (options.includeJobsImages) uploads.copy(['project'], job.id, { id, workspace, user })
    noteSource(db, id, DocumentEvent.JobSource, job.id, true)
    noteEvent(db, job.id, DocumentEvent.InvoiceCreated, id)
  }
  updateInvoicedStatus(server, billedBy(db, id))
  const newEstimates = estimatesOf(db, id).filter((estimate) => !formerEstimates.includes(estimate))
  for (const estimate of newEstimates) noteSource(db, id, DocumentEvent.EstimateSource, estimate)
}
