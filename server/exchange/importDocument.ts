/*
 * Turns the rows of a file into the lines of one document, and notes in the table `imported` which
 * line each row became. The next import by the same user, with the same type and file, compares
 * its cells with that note and writes only what differs. Rows and lines are matched by position,
 * so the stored ids have to stay in the order of the rows. Sections come first, because each line
 * needs the place of its section.
 */
import { ImportColumn } from '../../model/exchange'
import { headingOf, placeIn } from '../../model/documents/itemHelper'
import { ProjectStatus } from '../../model/documents/projectStatus'
import type { ProjectType } from '../../model/documents/projectType'
import { ItemType, ShoppingItemOp, type ShoppingItem } from '../../model/documents/shoppingItem'
import { differs } from '../../model/objects'
import { isLocked } from '../documents/changeRules'
import { sql } from '../core/database'
import type { Server } from '../core/server'
import type { MemberContext } from '../core/route'
import { makeDocument } from '../documents/newDocument'
import { addSections } from '../templates/merging'
import type { Cells } from './lists'

/**
 * An empty quantity counts as 1 for new and former cells alike, so filling in a 1 later is no
 * change.
 */
const lineOf = ({ [ImportColumn.Name]: name, [ImportColumn.Quantity]: quantity, [ImportColumn.Price]: price }: Cells) =>
  ({ customName: name, customQuantity: quantity ?? 1, inputQuantity: quantity ?? 1, customPrice: price }) as ShoppingItem
const sectionOf = ({ [ImportColumn.ElementName]: name }: Cells) => String(name ?? '')

/** The cells of the previous import, and the ids of the document lines made from them. */
interface Former { rows: Cells[], ids: number[] }

/**
 * Imports all lines of a file as one estimate or invoice. While that is a draft, another import by the same member updates what differs
 * from the last one.
 */
export function importDocument(
  server: Server, ctx: MemberContext, { typeId, file, rows }: { typeId: ProjectType, file: string, rows: Cells[] },
) {
  const { db, documents } = server
  const { lines } = documents
  const { workspace, user } = ctx.caller
  const place = `${typeId} ${file}`
  // One file can have several documents, as a new one is made once the last is no draft; the
  // highest id counts.
  const known = db.get<{ record: number, fields: string }>(sql`
    select record, fields from imported
    where workspace = ${workspace} and user = ${user} and kind = 'project' and line = ${place} order by record desc`)
  const stored = documents.get(known?.record)
  const before = stored && stored.status === ProjectStatus.Draft && !isLocked(stored) ? stored : undefined
  const former: Former = before ? JSON.parse(known!.fields) : { rows: [], ids: [] }
  if (before && !differs(former.rows, rows)) return

  const { id } = before ? documents.own(ctx, before.id) : { id: makeDocument(server, ctx, { typeId, items: [] }) }
  const elements = sections(id, [...new Set(rows.map(sectionOf))].filter(Boolean))
  // Read after `sections` has added its headings, so that new lines follow them.
  let end = lines.end(id)
  // Each row gives exactly one id, 0 for a deleted line, or else later rows would be matched with
  // the wrong lines.
  const ids = rows.map((row, i) => {
    const [old, last] = [lines.get(id, former.ids[i]), former.rows[i]]
    // The line was deleted after the previous import.
    if (last && !old) return 0
    const next = lineOf(row)
    // If a quantity was 3 and is now 2, only the quantities are written; a price corrected by hand
    // stays as long as its cell is the same.
    const changed = Object.entries(next).filter(([field, value]) => !last || differs(lineOf(last)[field as keyof ShoppingItem], value))
    const moved = !last || sectionOf(last) !== sectionOf(row) ? elements.get(sectionOf(row)) ?? { elementId: null, groupName: null } : {}
    const line = { ...old, ...Object.fromEntries(changed), ...moved }
    if (old) return lines.put(id, { ...old, ...line }).id
    return lines.add(id, { typeId: ItemType.Item, custom: ShoppingItemOp.Add, ...line }, end++).id
  })
  lines.updateTotal(id, documents.get(id)!)
  db.run(sql`insert or replace into imported (kind, record, workspace, user, line, fields)
    values ('project', ${id}, ${workspace}, ${user}, ${place}, ${{ rows, ids }})`)

  /** Returns for each section name where its lines belong. Adds sections that the document doesn't have yet. */
  function sections(id: number, names: string[]) {
    // Reversed because a map keeps the last entry of a key: of two sections with one name, the
    // first gets the lines.
    const byName = new Map(documents.get(id)!.design?.children?.toReversed().map((element) => [element.name, element]))
    const fresh = names.filter((name) => !byName.has(name))
    for (const [place, element] of addSections(server, id, fresh).entries()) {
      lines.add(id, headingOf(element), lines.end(id))
      byName.set(fresh[place], element)
    }
    return new Map(names.map((name) => [name, placeIn(byName.get(name)!)]))
  }
}
