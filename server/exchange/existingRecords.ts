import { ClientStatus, ClientType } from '../../model/client'
import { ItemAccess } from '../../model/documents/productItem'
import { plain } from '../../model/plain'
import type { Caller } from '../core/callers'
import { identifier, sql } from '../core/database'
import { seenIn } from '../core/rights'
import type { Server } from '../core/server'
import { importedName, withoutZeros, type Fields, type Known, type Place } from './importedRecords'

/** Returns the id that exported files give a client who was not imported: bildora-42 */
export const ownId = (client: number) => `bildora-${client}`
const clientOf = (uniqueId?: string | null) => /^bildora-(\d+)$/.exec(uniqueId ?? '')?.[1]

/** The fields that tell people with the same name apart. */
const details = ['email', 'tel1', 'addressLine1']
const bare = (value: unknown) => plain(value).replace(/[\s()./+-]/g, '').replace(/^0+/, '')
/** Returns whether two details are the same. Phone numbers may be written with or without the code of the country. */
function agree(one: string, other: string) {
  const [short, long] = one.length < other.length ? [one, other] : [other, one]
  return short === long || (/^\d{7,}$/.test(short) && /^\d+$/.test(long) && long.endsWith(short))
}
/** Returns whether two clients with the same name agree in all details that both have. If neither has any, the name is enough. */
export function areSame(one: Fields, other: Fields) {
  const shared = details.filter((field) => one[field] && other[field])
  if (!shared.length) return !details.some((field) => one[field] || other[field])
  return shared.every((field) => agree(bare(one[field]), bare(other[field])))
}

/**
 * Finds existing records for lines of a file that were never imported. `used` has the ids of the records to which other lines of the file
 * belong already.
 */
export function existingRecords({ db, clients, notes }: Server, caller: Caller, used: { has: (id: number) => boolean }) {
  const seen = {
    client: sql`${seenIn(caller, 'clients')} and parentClientId is null and isFrozen is not 1 and draftOn is null
      and status is not ${ClientStatus.Deleted}`,
    item: sql`workspace = ${caller.workspace} and (user = ${caller.user} or accessRight <> ${ItemAccess.User})`,
  }
  /**
   * Finds records by their name, or by the name in the last import, because members may have renamed them since. The column `found` has the
   * name, and after a "\n" the other searched fields. "\v" comes after "\n".
   */
  const read = (kind: keyof typeof seen, name: unknown) => db.all<{ id: number, uniqueId: string | null, record: string, last: string }>(sql`
    select one.id, uniqueId, data as record, ifnull(fields, 'null') as last
    from (select id, data from ${identifier(kind)} not indexed where ${seen[kind]} and id in (
      select id from ${identifier(kind)} where workspace = ${caller.workspace} and found >= ${plain(name)} and found < ${`${plain(name)}\v`}
      union select record from imported where workspace = ${caller.workspace} and kind = ${kind} and ${importedName} = ${name})) as one
    left join imported on kind = ${kind} and record = one.id order by one.id`)
    .map(({ record, last, ...one }) => ({ ...one, record: JSON.parse(record) as Fields, last: JSON.parse(last) as Fields | null }))
  type Namesake = ReturnType<typeof read>[number]

  /** A cache, because thousands of lines may have the same name. */
  const namesakes = new Map<string, Namesake[]>()
  const isOtherId = (one?: string | null, other?: string | null) => !!one && !!other && withoutZeros(one) !== withoutZeros(other)
  /** Returns the oldest unused record with a name. A line with an id is never for a record that has another one. */
  function named(kind: keyof typeof seen, name: unknown, { uniqueId }: Place, isSame: (one: Namesake) => boolean = () => true) {
    const all = namesakes.get(plain(name)) ?? read(kind, name)
    namesakes.set(plain(name), all)
    // Otherwise, each of thousands of lines would search those of all lines before it.
    while (all.length && used.has(all[0].id)) all.shift()
    return all.find((one) => !used.has(one.id) && !isOtherId(uniqueId, one.uniqueId) && isSame(one))
  }

  return {
    client(fields: Fields, place: Place): Known | undefined {
      const id = clientOf(place.uniqueId)
      const [exported] = id ? clients.find(sql`workspace = ${caller.workspace} and id = ${Number(id)}`) : []
      if (exported) return { id: exported.id, last: { ...exported } }
      const same = named('client', fields.name, place, ({ record, last }) => areSame(fields, record) || (!!last && areSame(fields, last)))
      if (!same) return undefined
      // Only empty fields of clients who were never imported are filled: what members have typed stays.
      const last = same.last ?? Object.fromEntries(Object.entries(fields).filter(([field]) => same.record[field]))
      // A list from another program may know less about a client: its empty cells remove nothing.
      return { id: same.id, last: { ...last, ...Object.fromEntries(Object.entries(fields).filter(([, value]) => value === null)) } }
    },
    item(name: unknown, place: Place): Known | undefined {
      const same = named('item', name, place)
      return same && { id: same.id }
    },
    /** Finds a contact by name. Contacts without a name are told apart by their email addresses and phone numbers. */
    contact: (client: number, fields: Fields): Known | undefined => clients.find(sql`
      parentClientId = ${client} and typeId = ${ClientType.Contact} and status is not ${ClientStatus.Deleted}`)
      .find((one) => plain(one.name) === plain(fields.name) && (fields.name || areSame({ ...one }, fields))),
    comment: (client: number, msg: unknown): Known | undefined => notes.find(sql`clientId = ${client} and data ->> 'msg' = ${msg}`).at(0),
  }
}
