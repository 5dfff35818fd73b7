import * as v from 'valibot'
import { projectRecord, type Project } from '../../model/documents/project'
import { ProjectType } from '../../model/documents/projectType'
import type { House } from '../core/house'
import { check, Refusal } from '../core/refusal'
import { mostElements } from '../templates/design'
import { executeScripts } from '../templates/merging'
import { bidOf } from './bidStore'
import { builtIn } from './builtInTemplates'
import { readDocument } from './documentAnswer'
import { mostLines } from './lineStore'
import { makeDocument, sourceOf } from './newDocument'
import { newVersion } from './newVersion'

const bodyLimit = 5_000_000

/** Refuses too long documents at once: checking and writing them would block other requests. A copy may be as long as its source. */
function refuseAtSight(sent?: Project | null) {
  if (sent?.id) return
  if ((sent?.items?.length ?? 0) > mostLines) throw new Refusal(413, 'tooManyLines')
  if ((sent?.design?.children?.length ?? 0) > mostElements) throw new Refusal(413, 'tooManyElements')
}

/** Adds the routes for estimates, invoices, jobs and all other documents. Those for their lines are in lines.ts. */
export function project(house: House) {
  const { route, documents } = house

  route('GET project/:id', 'anyone', (ask) => builtIn.get(ask.params.id) ?? readDocument(house, ask, ask.params.id))

  /**
   * The `id` in the request names the document from which the new one is made. `isFirst` returns its invoice, if it has one by now. If two
   * colleagues begin the bid for a lead, both get the same one.
   */
  route('POST project', 'user', (ask) => {
    refuseAtSight(ask.body as Project | undefined)
    const sent = check(v.partial(projectRecord), ask.body) as Project
    // Only the server says which work is in a line.
    for (const line of sent.items ?? []) delete line.entries
    const source = sourceOf(house, ask, sent.id)
    const isBid = sent.typeId === ProjectType.BidResponse
    const made = source?.isOwn && (isBid ? bidOf(house, source.project.id) : ask.query.isFirst && documents.invoiceOf(source.project.id))
    if (made) return readDocument(house, ask, made.id)
    const isVersion = ask.query.overwrite && source?.isOwn && !source.project.isTemplate && !source.project.replacedBy
    return readDocument(house, ask, isVersion ? newVersion(house, ask, source.project, sent) : makeDocument(house, ask, sent, source))
  }, { bodyLimit })

  /** Answers without the lines: there can be thousands, and a note is saved at every pause in typing. */
  route('PUT project/:id', 'anyone', (ask) => {
    const { id } = ask.params
    documents.change(ask, id, ask.body)
    const answer = () => readDocument(house, ask, id, { withItems: false })
    if (!ask.query.executeScript) return answer()
    return executeScripts(house, ask, id).then((write) => () => {
      write()
      return answer()
    })
  }, { bodyLimit })

  route('DELETE project/:id', 'anyone', (ask) => documents.remove(ask, ask.params.id))
}
