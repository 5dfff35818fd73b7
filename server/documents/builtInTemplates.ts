import { ElementKind } from '../../model/documents/elementKind'
import { ProjectType } from '../../model/documents/projectType'
import { ItemType } from '../../model/documents/shoppingItem'
import { elementsInOrder } from '../../model/forms/elementOrder'
import { ElementType } from '../../model/forms/elementType'
import type { House } from '../core/house'
import { contactForm } from '../templates/contactForm'
import { readDocument } from './documentAnswer'

/** Templates that every business has: an empty section, and one for hours of work. */
export const builtIn = new Map([['element', emptyForm(ElementKind.Custom)], ['labor', emptyForm(ElementKind.Labor)]])
function emptyForm(__type: ElementKind) {
  return { typeId: ProjectType.Form, items: [], tax: {}, design: { id: 0, __type, visible: true, children: [] } }
}

/** Templates as they are filled in, and what their tiles show of them. */
export function templates(house: House) {
  const { route } = house

  route('GET quaform/:id', 'anyone', (ask) => {
    const { params: { id }, language } = ask
    return id === 'contact' ? contactForm(language) : builtIn.get(id) ?? readDocument(house, ask, id)
  })

  /** The lines that it brings along whatever is answered. */
  route('GET templatepreview/:id', 'anyone', (ask) => {
    const { design } = readDocument(house, ask, ask.params.id)
    return {
      items: design ? elementsInOrder(design).filter(({ __type, visible }) => __type === ElementType.Item && visible)
        .map(({ id, name, quantity, price }) => ({ id, typeId: ItemType.Item, name, quantity, price })) : [],
    }
  })
}
