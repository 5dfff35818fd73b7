import { isDeepStrictEqual } from 'node:util'
import * as v from 'valibot'
import { isEditable } from '../../model/accessRights'
import { projectRecord, type Project } from '../../model/documents/project'
import { ProjectType } from '../../model/documents/projectType'
import { applyTaxes } from '../../model/documents/totalsCalculator'
import { getElementById } from '../../model/forms/elementTree'
import { ElementType } from '../../model/forms/elementType'
import { formElementRecord, type FormElement } from '../../model/forms/formElement'
import { deepClone } from '../../model/objects'
import { requiredNumber } from '../../model/record'
import { keepLaborRate } from '../business/laborRate'
import type { Server } from '../core/server'
import { check, forbidden, HttpError } from '../core/httpError'
import type { RequestContext } from '../core/route'
import { formsOf, type CalculatedLine } from './calculation'
import { keepAnswersOfOthers, refuseLong } from './design'
import { copyPictures, linesOf, mergeDocument, mergeTemplate } from './merging'
import { noteUse } from './suggestions'

const bodyLimit = 5_000_000
const sentProject = v.partial(projectRecord)
/** `seen` is the form as the caller has loaded it, before changing its answers. */
const formRead = v.object({ seen: v.nullish(formElementRecord) })
type Seen = v.InferOutput<typeof formRead>['seen']
/** How many templates can be added at once: each one writes the whole document, and blocks other requests meanwhile. */
const maxTemplates = 20

/** Adds the routes that calculate templates while they are filled in, and add them to documents. */
export function forms(server: Server) {
  const { route, db, documents, uploads } = server

  /** Calculates a template and stores nothing, except the hourly rate of the business, which is edited as the template "labor". */
  route('POST calc', 'anyone', async (ctx, reply) => {
    const { design, tax } = check(sentProject, ctx.body) as Project
    refuseLong(design)
    const { caller, query } = ctx
    if (query.projectId === 'labor' && caller && isEditable(caller.rights.invoices)) keepLaborRate(db, caller.workspace, design)
    const found: CalculatedLine[] = []
    for (const form of design ? formsOf(design) : []) {
      // Stops if the page was closed: thousands of templates take long, and other callers need the same threads.
      if (reply.raw.destroyed) throw new HttpError(400, 'unreadable')
      found.push(...await linesOf(server, ctx, form).catch((failure) => {
        // The question whose answer is missing may be visible only now.
        if (failure instanceof HttpError && failure.more) Object.assign(failure.more, { design })
        throw failure
      }))
    }
    const costOf = (end?: number) =>
      applyTaxes(found.map(({ line, prices }) => ({ ...line, ...end !== undefined && { customPrice: prices[end] } })), tax).estimatedCost
    const [estimatedCostLow, estimatedCostHigh] = [costOf(0), costOf(1)]
    return {
      design, items: found.map(({ line }, index) => ({ ...line, id: `#${index + 1}` })), estimatedCost: costOf(),
      ...estimatedCostLow < estimatedCostHigh && { estimatedCostLow, estimatedCostHigh },
    }
  }, { bodyLimit })

  route('POST projectmerge/:id', 'user', async (ctx) => {
    const { id: target } = documents.changeable(ctx, ctx.params.id)
    const { elementId } = check(v.object({ elementId: v.optional(requiredNumber) }), ctx.query)
    const { id, design } = check(sentProject, ctx.body) as Project
    const source = storedOf(ctx, id)
    if (source?.id === target) throw new HttpError(400, 'badMergeSource')
    // If the source is a document and no template, it is added as it is stored. The design that was sent is ignored.
    if (source && source.typeId !== ProjectType.Form) {
      if (!documents.isOwn(ctx, source.id)) throw forbidden()
      return () => answer(mergeDocument(server, documents.changeable(ctx, target), source))
    }

    refuseLong(design)
    const elements = elementsOf(design)
    if (elements.length > maxTemplates) throw new HttpError(413, 'tooLarge')
    const { seen } = check(formRead, ctx.body)
    const stored = () => seen && getElementById(documents.get(target)?.design, elementId)
    const parts: { element: FormElement, lines: CalculatedLine[], others: Seen }[] = []
    for (const element of elements) parts.push(await calculated(ctx, element, seen, stored))
    return () => {
      // Somebody was faster by a moment: the lines were calculated without these answers.
      if (parts.some(({ others }) => !isDeepStrictEqual(stored(), others))) throw new HttpError(409, 'formChanged')
      if (source) noteUse(server, source.id)
      const merged = parts.map(({ element, lines }) => {
        const project = documents.changeable(ctx, target)
        if (source) copyPictures(server, element, source.id, { id: project.id, workspace: ctx.caller.workspace, user: ctx.caller.user })
        return mergeTemplate(server, project, element, lines.map(({ line }) => line), elementId)
      })
      return answer(merged.at(-1))
    }
  }, { bodyLimit })
  const answer = (element: FormElement | undefined) => ({ element, elementId: element?.id })

  /** Calculates a form that was sent, with the answers of others. Begins again if they have saved more of them during the calculation. */
  async function calculated(ctx: RequestContext, sent: FormElement, seen: Seen, stored: () => Seen) {
    for (;;) {
      const [element, others] = [deepClone(sent), stored()]
      if (seen && others) keepAnswersOfOthers(element, seen, others)
      const lines = await linesOf(server, ctx, element)
      if (isDeepStrictEqual(stored(), others)) return { element, lines, others }
    }
  }

  /** Returns the stored template or document of a record that was sent, if it has one and the caller may read it. */
  const storedOf = (ctx: RequestContext, id: Project['id']) => (/^[1-9]\d*$/.test(String(id)) ? documents.get(documents.read(ctx, id).id) : undefined)

  /** Returns the templates in a design that was sent. Screens wrap them in a document. */
  const elementsOf = (design: Project['design']) =>
    (design?.__type === ElementType.Project ? design.children ?? [] : design ? [design] : [])

  route('GET uploadlist/:id', 'anyone', ({ params }) => ({ images: uploads.ofGroup(Number(params.id)) }))
}
