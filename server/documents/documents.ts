import * as v from 'valibot'
import { projectRecord, type Project } from '../../model/documents/project'
import { ProjectType } from '../../model/documents/projectType'
import type { Server } from '../core/server'
import { check, HttpError } from '../core/httpError'
import { maxElements } from '../templates/design'
import { executeScripts } from '../templates/merging'
import { bidOf } from './bidStore'
import { builtIn } from './builtInTemplates'
import { readDocument } from './documentAnswer'
import { maxLines } from './lineStore'
import { sourceOf } from './documentSource'
import { completeDrafts, makeDocument } from './newDocument'
import { newVersion } from './newVersion'

const bodyLimit = 5_000_000

/** Refuses too long documents at once: checking and writing them would block other requests. A copy may be as long as its source. */
function refuseHuge(sent?: Project | null) {
  if (sent?.id) return
  if ((sent?.items?.length ?? 0) > maxLines) throw new HttpError(413, 'tooManyLines')
  if ((sent?.design?.children?.length ?? 0) > maxElements) throw new HttpError(413, 'tooManyElements')
}

/** Adds the routes for estimates, invoices, jobs and all other documents. Those for their lines are in lines.ts. */
export function project(server: Server) {
  const { route, documents, takingOver } = server

  route('GET project/:id', 'anyone', (ctx) => builtIn.get(ctx.params.id) ?? readDocument(server, ctx, ctx.params.id))

  /**
   * The `id` in the request names the document from which the new one is made. `isFirst` returns its invoice, if it has one by now. If two
   * colleagues begin the bid for a lead, both get the same one.
   */
  route('POST project', 'user', (ctx) => {
    refuseHuge(ctx.body as Project | undefined)
    const sent = check(v.partial(projectRecord), ctx.body) as Project
    // Only the server says which work is in a line.
    for (const line of sent.items ?? []) delete line.entries
    const source = sourceOf(server, ctx, sent.id)
    const isBid = sent.typeId === ProjectType.BidResponse
    const made = source?.isOwn && (isBid ? bidOf(server, source.project.id) : ctx.query.isFirst && documents.invoiceOf(source.project.id))
    if (made) return readDocument(server, ctx, made.id)
    const isVersion = ctx.query.overwrite && source?.isOwn && !source.project.isTemplate && !source.project.replacedBy
    return readDocument(server, ctx, isVersion ? newVersion(server, ctx, source.project, sent) : makeDocument(server, ctx, sent, source))
  }, { bodyLimit })

  /** Answers without the lines: there can be thousands, and a note is saved at every pause in typing. */
  route('PUT project/:id', 'anyone', (ctx) => {
    const { id } = ctx.params
    documents.change(ctx, id, ctx.body)
    const answer = () => readDocument(server, ctx, id, { withItems: false })
    if (!ctx.query.executeScript) return answer()
    return executeScripts(server, ctx, id).then((write) => () => {
      write()
      return answer()
    })
  }, { bodyLimit })

  route('DELETE project/:id', 'anyone', (ctx) => documents.remove(ctx, ctx.params.id))

  /** New users send this after choosing their taxes or style, so that the documents that they wrote as guests have them too. */
  route('POST drafts/complete', 'owner', ({ caller }) => completeDrafts(server, caller.workspace, caller))
  takingOver.push((workspace, account) => completeDrafts(server, workspace, account))
}
