import type { House } from '../core/house'
import { readDocument } from './documentAnswer'
import { executeScripts } from '../templates/merging'
import { createDocument } from './newDocument'
import { builtIn } from './builtInTemplates'

const bodyLimit = 5_000_000

/** Estimates, invoices, jobs and all other documents, without the routes of their lines. */
export function project(house: House) {
  const { route, documents } = house

  route('GET project/:id', 'anyone', (ask) => builtIn.get(ask.params.id) ?? readDocument(house, ask, ask.params.id))

  route('POST project', 'user', (ask) => readDocument(house, ask, createDocument(house, ask, ask.body)), { bodyLimit })

  /** Lines are saved on their own and don't come back: there may be thousands, and a note is saved at every pause in typing. */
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
