import * as v from 'valibot'
import type { ChatMessage } from '../model/chat'
import type { Comment } from '../model/comment'
import { digits, number, record, text } from '../model/record'
import { sql } from './core/database'
import type { House } from './core/house'
import { check, notFound } from './core/refusal'
import { resource } from './core/resource'
import type { MemberAsk } from './core/route'
import { contentOf, shown, summary, type Message } from './messages'
import { people } from './people'

const noteRecord = record({ clientId: number, msg: text(8192), uploadGroup: number, createdOn: text(32) })

/** What a business notes about its clients. Its screens show it as comments or as messages. */
export function comments(house: House) {
  const { route, clients } = house
  const notes = resource(house, 'comment', { record: noteRecord, columns: ['clientId'] })

  function read(ask: MemberAsk, client: string | number) {
    const { id } = clients.member(ask, client)
    const who = people(house, ask)
    const { items } = notes.list(ask, { where: sql`clientId = ${id}`, order: sql`id` })
    return items.map(({ id, userId, msg = null, uploadGroup = null, createdOn }) =>
      shown(house, who, { id, user: userId, msg, uploadGroup, createdOn: createdOn! }))
  }
  function write(ask: MemberAsk, client: string | number, content: Pick<Message, 'msg' | 'uploadGroup'>) {
    notes.add(ask.caller, { clientId: clients.own(ask, client).id, createdOn: new Date().toISOString(), ...content })
  }

  const comment = (note: ChatMessage): Comment => ({ body: summary(note), userName: note.userName, createdOn: note.createdOn! })
  /** The latest first. */
  route('GET comment/client/:id', 'clients', (ask) => read(ask, ask.params.id).map(comment).reverse())
  route('POST comment/client/:id', 'account', (ask) => {
    const { body } = check(v.object({ body: v.pipe(v.string(), v.nonEmpty(), v.maxLength(8192)) }), ask.body)
    write(ask, ask.params.id, { msg: body, uploadGroup: null })
    return comment(read(ask, ask.params.id).at(-1)!)
  })

  route('GET notepoll', 'clients', (ask) => {
    const { clientId } = ask.query
    if (!clientId) throw notFound()
    return { msgs: read(ask, clientId) }
  })
  route('POST note', 'clients', (ask) => write(ask, check(v.object({ clientId: digits }), ask.body).clientId, contentOf(house, ask)))
}
