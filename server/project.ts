import { ElementKind } from '../model/documents/elementKind'
import { ProjectType } from '../model/documents/projectType'
import type { House } from './core/house'
import { readDocument } from './documentAnswer'
import { createDocument } from './newDocument'

const bodyLimit = 5_000_000

/** Estimates, invoices, jobs and all other documents, without the routes of their lines. */
export function project(house: House) {
  const { route, documents } = house

  route('GET project/:id', 'anyone', (ask) => {
    const { id } = ask.params
    if (id === 'element') return emptyElement
    return readDocument(house, ask, id)
  })

  route('POST project', 'user', (ask) => readDocument(house, ask, createDocument(house, ask, ask.body)), { bodyLimit })

  /** Lines are saved on their own and don't come back: there may be thousands, and a note is saved at every pause in typing. */
  route('PUT project/:id', 'anyone', (ask) => {
    documents.change(ask, ask.params.id, ask.body)
    return readDocument(house, ask, ask.params.id, { withItems: false })
  }, { bodyLimit })

  route('DELETE project/:id', 'anyone', (ask) => documents.remove(ask, ask.params.id))
}

/** What a section begins as. */
const emptyElement = {
  typeId: ProjectType.Form, items: [], tax: {}, design: { id: 0, __type: ElementKind.Custom, visible: true, children: [] },
}
