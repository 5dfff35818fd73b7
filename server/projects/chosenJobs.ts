import * as v from 'valibot'
import { headingOf, placeIn } from '../../model/documents/itemHelper'
import { ProjectStatus } from '../../model/documents/projectStatus'
import type { ShoppingItem } from '../../model/documents/shoppingItem'
import { sql, type Database } from '../core/database'
import { HttpError } from '../core/httpError'
import type { Server } from '../core/server'
import type { MemberContext } from '../core/route'
import { doubledJobs } from '../documents/billedWork'
import type { StoredDocument } from '../documents/documentStore'
import { hidesPrices, withoutPrices } from '../documents/hiddenPrices'
import { isJob } from '../documents/madeFrom'
import { startOf } from '../documents/newDocument'
import { addSections } from '../templates/merging'
import { isCounted } from './agreedLines'

/** The id of a record, which pages may send as text. */
export const reference = v.nullish(v.pipe(v.union([v.string(), v.number()]), v.transform(Number)))

/** A job that was chosen for an estimate or invoice, with its lines. */
export type ChosenJob = StoredDocument & { items: ShoppingItem[] }

/** Returns the chosen jobs that the caller may read, in the order in which they were chosen. */
export function chosenJobs(server: Server, ctx: MemberContext, chosen: (number | null | undefined)[]): ChosenJob[] {
  const { documents } = server
  const { items: found } = documents.list(ctx, {
    where: sql`id in (select value from json_each(${chosen})) and replacedBy is null and status <> ${ProjectStatus.Deleted} and ${isJob}`,
  })
  return found.sort((a, b) => chosen.indexOf(a.id) - chosen.indexOf(b.id)).map((entry) => {
    const job = { ...entry, items: documents.lines.of(entry.id) }
    // The new document would show the prices of the job, also to members who may not see them.
    return hidesPrices(ctx, job) ? { ...withoutPrices(job), tax: startOf(server, ctx.caller).tax } : job
  })
}

/** Refuses jobs that have work in common: the client would pay twice for this work. */
export function refuseSameWork(db: Database, jobs: ChosenJob[], key: 'sameWork' | 'sameWorkOffered') {
  const doubled = doubledJobs(db, jobs.map(({ id }) => id))
  if (doubled.length) throw new HttpError(400, key, jobs.filter(({ id }) => doubled.includes(id)).map(({ name }) => name).join(', '))
}

/**
 * Adds the address of its property to the name of a job. Without it, the client could not tell the same work in several buildings apart.
 * `id`: the estimate or invoice that gets the lines of the job. If it is for the same property, it already has this address.
 */
export function withAddress({ clients, documents }: Server, id: number, job: ChosenJob): ChosenJob {
  const property = job.propertyId === documents.get(id)!.propertyId ? undefined : clients.get(job.propertyId)
  return { ...job, name: [job.name, property?.addressLine1].filter(Boolean).join(', ') }
}

/** The lines for a job in an estimate or invoice. `isSection`: they get a section with the name of the job. */
interface JobLines { job: ChosenJob, lines: ShoppingItem[], isSection: boolean }

/** Adds the lines for some jobs at the end of an estimate or invoice. A job without lines needs no section. */
export function addJobLines(server: Server, id: number, parts: JobLines[]) {
  const { lines } = server.documents
  const hasSection = ({ job, isSection }: JobLines) => isSection && job.items.some(isCounted)
  const sections = addSections(server, id, parts.filter(hasSection).map(({ job }) => job.name ?? ''))
  for (const part of parts) {
    const section = hasSection(part) ? sections.shift() : undefined
    const added = section ? [headingOf(section), ...part.lines.map((line) => ({ ...line, ...placeIn(section) }))] : part.lines
    for (const line of added) lines.add(id, line, lines.end(id), line.entries)
  }
}
