import { allElements } from '../../model/forms/elementTree'
import type { FormElement } from '../../model/forms/formElement'
import { sql, type Database } from '../core/database'

type Design = FormElement | null | undefined

/**
 * Joins the pictures that two users have added to the same question of a document. Each of them has begun a group of uploads, and the
 * answer can only name one.
 */
export function joinPictures(db: Database, document: number, before: Design, design: Design) {
  const groups = new Map(allElements(before).map(({ id, value }) => [id, value]))
  const isHere = (group: unknown) =>
    typeof group === 'number' && !!db.get(sql`select 1 from upload where ref = ${group} and record = ${document}`)
  for (const element of allElements(design)) {
    const [first, second] = [groups.get(element.id), element.value]
    if (first === second || !isHere(first) || !isHere(second)) continue
    db.run(sql`update upload set ref = ${first} where ref = ${second} and record = ${document}`)
    element.value = element.refId = first as number
  }
}
