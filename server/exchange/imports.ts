import { join } from 'node:path'
import { ItemAccess } from '../../model/documents/productItem'
import { ProjectType } from '../../model/documents/projectType'
import {
  ImportColumn, importKinds, importLayout, isComplete, mayImport, type ImportLayout, type ImportList, type ImportPreview,
} from '../../model/exchange'
import { businessZone } from '../business/businessZone'
import { sql } from '../core/database'
import { isMonthFirst } from '../core/days'
import { hasSpace } from '../core/diskSpace'
import { concurrencyLimit } from '../core/concurrencyLimit'
import type { Server } from '../core/server'
import { inBatches } from '../core/batches'
import { check, forbidden, notFound, HttpError } from '../core/httpError'
import type { MemberContext } from '../core/route'
import { maxLines } from '../documents/lineStore'
import { importDocument } from './importDocument'
import { importedRecords } from './importedRecords'
import { columnsOf, lineSavers, type Cells } from './lists'
import { firstLines, readList, type Column, type Row } from './listFile'

/** Returns whether a spreadsheet has shortened a code: 7.12346E+11 can stand for many codes. */
const isShortened = (type: ImportColumn, value: unknown) =>
  (type === ImportColumn.UniqueId || type === ImportColumn.Shelfcode) && /^\d([.,]\d+)?E\+\d+$/i.test(String(value))
/** Returns the cells of a line, without shortened codes. */
const cellsOf = (columns: Column[], { values }: Row): Cells =>
  Object.fromEntries(columns.map(({ type }, i) => [type, values[i]] as const).filter((cell) => !isShortened(...cell)))
/** Time budget for one batch of lines, in milliseconds. Other requests run before the next one. */
const portionBudget = 8

/** Adds the routes that import CSV files. */
export function imports(server: Server) {
  const { route, db, uploads, settings } = server
  db.run(sql`create table if not exists importlayout (
    upload integer primary key references upload (id) on delete cascade, layout text not null, isPartial integer not null default 0) without rowid`)
  db.run(sql`create index if not exists client_parent on client (parentClientId) where parentClientId is not null`)
  db.run(sql`create index if not exists comment_client on comment (clientId) where clientId is not null`)
  const recordsOf = importedRecords(server)
  const [importsInTurn, previewsInTurn] = [concurrencyLimit(2), concurrencyLimit(2)]
  const firstLinesOf = ({ who, language }: MemberContext, path: string) => previewsInTurn(who, () => firstLines(path, language))

  uploads.heldBy('productlist', {
    find({ caller }, _record, upload) {
      if (!mayImport(caller.rights, ...importKinds) || (upload && upload.user !== caller.user)) throw forbidden()
      return {}
    },
    async describe(ctx, path) {
      const lines = await firstLinesOf(ctx, path)
      return ctx.query.preview ? { type: 'productlist', lines } : {}
    },
  })

  /** Returns a file that the caller has uploaded in this business. */
  function fileOf({ caller, params }: MemberContext) {
    const upload = db.get<{ id: number, file: number }>(sql`select id, file from upload
      where id = ${params.id} and kind = 'productlist' and user = ${caller.user} and workspace = ${caller.workspace}`)
    if (!upload) throw notFound()
    return { id: upload.id, path: join(settings.data, 'uploads', String(upload.file), 'original') }
  }

  route('GET upload/imports', 'user', ({ caller }) => db.all<ImportList>(sql`
    select id, fileName as name, createdOn, exists (select 1 from importlayout where upload = upload.id and isPartial) as isPartial from upload
    where kind = 'productlist' and user = ${caller.user} and workspace = ${caller.workspace} order by number desc`))

  route('GET import/:id', 'user', async (ctx): Promise<ImportPreview> => {
    const { id, path } = fileOf(ctx)
    const layout = db.get<{ layout: string }>(sql`select layout from importlayout where upload = ${id}`)
    return { id, type: 'productlist', ...layout && { import: JSON.parse(layout.layout) }, lines: await firstLinesOf(ctx, path) }
  })

  route('POST import/:id', 'user', async (ctx) => {
    const file = fileOf(ctx)
    const layout = check(importLayout, ctx.body)
    if (!mayImport(ctx.caller.rights, layout.importType)) throw forbidden()
    if (!isComplete(layout)) check(importLayout, { ...layout, cols: null })
    return { count: await importsInTurn(`business ${ctx.caller.workspace}`, () => importFile(ctx, file, layout)) }
  })

  /**
   * Imports all lines of a file and returns their number. Nothing is written if a line can't be read. Lists are written in batches, so that
   * other requests run in between. If the server stops meanwhile, the file stays marked as partly imported, and can be imported again.
   */
  async function importFile(ctx: MemberContext, { id, path }: { id: number, path: string }, layout: ImportLayout) {
    const { importType, accessRight, header } = layout
    if (!await hasSpace(settings.data)) throw new HttpError(507, 'diskFull')
    const columns = columnsOf(layout)
    const timeZone = businessZone(db, ctx.caller.workspace)
    const monthFirst = ctx.language === 'en' && isMonthFirst(timeZone)
    const { file, count, portions } = await readList(path, { language: ctx.language, columns, header, monthFirst })
    const storeLayout = (isPartial: boolean) => db.run(sql`
      insert or replace into importlayout (upload, layout, isPartial) select id, ${layout}, ${isPartial} from upload where id = ${id}`)

    if (importType === 'importinvoice' || importType === 'importestimate') {
      const rows: Cells[] = []
      for await (const lines of portions()) rows.push(...lines.map((line) => cellsOf(columns, line)))
      if (count > maxLines) throw new HttpError(413, 'tooManyLines')
      const typeId = importType === 'importinvoice' ? ProjectType.Invoice : ProjectType.Estimate
      db.transaction(() => importDocument(server, ctx, { typeId, file, rows }))
    } else {
      // "Yourself Only" is preset for a new file. The user has chosen it only if the file was imported for the whole team before.
      const hidesItems = !!db.get(sql`select 1 from importlayout where upload = ${id} and layout ->> 'accessRight' <> ${ItemAccess.User}`)
      storeLayout(true)
      const save = lineSavers(server, ctx, { records: recordsOf(ctx.caller), accessRight, hidesItems, timeZone })[importType]
      for await (const lines of portions()) {
        await inBatches(db, () => {
          const end = performance.now() + portionBudget
          while (lines.length && performance.now() < end) {
            const line = lines.shift()!
            const cells = cellsOf(columns, line)
            save(cells, { uniqueId: cells[ImportColumn.UniqueId] as string | null, line: `${file} ${line.line}` })
          }
          return lines.length > 0
        })
      }
    }
    storeLayout(false)
    return count
  }
}
