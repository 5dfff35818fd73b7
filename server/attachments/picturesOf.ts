import type { Attachment } from '../../model/attachment'
import { sql } from '../core/database'
import type { Server } from '../core/server'
import { forbidden, notFound } from '../core/httpError'
import type { Pictures } from '../core/resource'
import type { MemberContext } from '../core/route'

/**
 * Returns the option `pictures` of a `resource` whose records have pictures and files. Responses then have them as `images`, whoever may
 * change a record may change them, too, and they are deleted with the record.
 *   const pictures = picturesOf(server, 'loan')
 *   const loans = resource(server, 'loan', { record: loanRecord, right: 'expenses', pictures })
 * If the records differ by a field `type`, `names` lists its values.
 */
export function picturesOf({ db, uploads }: Pick<Server, 'db' | 'uploads'>, names: string | string[], mayChange = (_ctx: MemberContext) => true): Pictures {
  const kinds = [names].flat()
  const among = (ids: number[]) => sql`kind in (select value from json_each(${kinds})) and record in (select value from json_each(${ids}))`
  return {
    of(ids) {
      const images = new Map<number, Attachment[]>(ids.map((id) => [id, []]))
      for (const image of uploads.imagesWhere(among(ids))) images.get(Number(image.projectId))!.push(image)
      return images
    },
    remove(id) { db.run(sql`delete from upload where ${among([id])}`) },
    belongTo({ own, seen, filled, client }) {
      for (const type of kinds) uploads.heldBy(type, {
        find(ctx, id) {
          const record = own(ctx, id)
          if (!mayChange(ctx)) throw forbidden()
          if (kinds.length > 1 && record.entry.type !== type) throw notFound()
          return record
        },
        added: filled, client,
        link(ctx, id) {
          const record = seen(ctx, id)
          return record && { type, id, name: record.name }
        },
      })
    },
  }
}
