import { ElementKind } from '../../model/documents/elementKind'
import { ProjectType } from '../../model/documents/projectType'
import { ItemType } from '../../model/documents/shoppingItem'
import { elementsInOrder } from '../../model/forms/elementOrder'
import { ElementType } from '../../model/forms/elementType'
import { businessZone } from '../business/businessZone'
import type { Server } from '../core/server'
import { formsOf } from '../templates/calculation'
import { contactForm } from '../templates/contactForm'
import { linesOf } from '../templates/merging'
import { readDocument } from './documentAnswer'

/** Templates that every business has: an empty section, and one for hours of work. */
export const builtIn = new Map([['element', emptyForm(ElementKind.Custom)], ['labor', emptyForm(ElementKind.Labor)]])
function emptyForm(__type: ElementKind) {
  return { typeId: ProjectType.Form, items: [], tax: {}, design: { id: 0, __type, visible: true, children: [] } }
}

/** Adds the routes that open a template to fill it in, and calculate the preview for its tile. */
export function templates(server: Server) {
  const { route } = server

  route('GET quaform/:id', 'anyone', (ctx) => {
    const { params: { id }, language, caller } = ctx
    if (id === 'contact') return contactForm(language)
    // Dates are entered by the clocks of the business that gets the answers, also in the template of another one.
    return builtIn.get(id) ?? { ...readDocument(server, ctx, id), timeZone: caller && businessZone(server.db, caller.workspace) }
  })

  /** Returns the lines that a template gives with its default answers, or the lines of its design if the script needs more answers. */
  route('GET templatepreview/:id', 'anyone', async (ctx) => {
    const { design } = readDocument(server, ctx, ctx.params.id)
    if (!design) return { items: [] }
    const given = elementsInOrder(design).filter(({ __type, visible }) => __type === ElementType.Item && visible)
    const forms = formsOf(design)
    const calculated = forms.length === 1 ? await linesOf(server, ctx, forms[0]).catch(() => null) : null
    const lines = calculated?.map(({ line }) => line) ?? given
    return { items: lines.map(({ id, name, quantity, price }) => ({ id, typeId: ItemType.Item, name, quantity, price })) }
  })
}
