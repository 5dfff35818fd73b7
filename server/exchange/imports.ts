import { join } from 'node:path'
import { ProjectType } from '../../model/documents/projectType'
import {
  ImportColumn, importKinds, importLayout, isComplete, mayImport, type ImportLayout, type ImportList, type ImportPreview,
} from '../../model/exchange'
import { businessZone } from '../business/businessZone'
import { sql } from '../core/database'
import { isMonthFirst } from '../core/days'
import { hasRoom } from '../core/diskRoom'
import { fewAtOnce } from '../core/fewAtOnce'
import type { House } from '../core/house'
import { inPortions } from '../core/inPortions'
import { check, forbidden, notFound, Refusal } from '../core/refusal'
import type { MemberAsk } from '../core/route'
import { mostLines } from '../documents/lineStore'
import { importDocument } from './importDocument'
import { importedRecords } from './importedRecords'
import { columnsOf, lineSavers, type Cells } from './lists'
import { firstLines, readList, type Column, type Row } from './listFile'

const cellsOf = (columns: Column[], { values }: Row): Cells => Object.fromEntries(columns.map(({ type }, i) => [type, values[i]]))
/** Time budget for one portion of lines, in milliseconds. Other requests run before the next one. */
const portionBudget = 8

/** Adds the routes that import CSV files. */
export function imports(house: House) {
  const { route, db, uploads, settings } = house
  db.run(sql`create table if not exists importlayout (
    upload integer primary key references upload (id) on delete cascade, layout text not null) without rowid`)
  db.run(sql`create index if not exists client_parent on client (parentClientId) where parentClientId is not null`)
  db.run(sql`create index if not exists comment_client on comment (clientId) where clientId is not null`)
  const records = importedRecords(house)
  const [importsInTurn, previewsInTurn] = [fewAtOnce(2), fewAtOnce(2)]
  const firstLinesOf = ({ who, language }: MemberAsk, path: string) => previewsInTurn(who, () => firstLines(path, language))

  uploads.heldBy('productlist', {
    find({ caller }, _record, upload) {
      if (!mayImport(caller.rights, ...importKinds) || (upload && upload.user !== caller.user)) throw forbidden()
      return {}
    },
    async describe(ask, path) {
      const lines = await firstLinesOf(ask, path)
      return ask.query.preview ? { type: 'productlist', lines } : {}
    },
  })

  /** Returns a file that the caller has uploaded in this business. */
  function fileOf({ caller, params }: MemberAsk) {
    const upload = db.get<{ id: number, file: number }>(sql`select id, file from upload
      where id = ${params.id} and kind = 'productlist' and user = ${caller.user} and workspace = ${caller.workspace}`)
    if (!upload) throw notFound()
    return { id: upload.id, path: join(settings.data, 'uploads', String(upload.file), 'original') }
  }

  route('GET upload/imports', 'user', ({ caller }) => db.all<ImportList>(sql`
    select id, fileName as name, createdOn from upload
    where kind = 'productlist' and user = ${caller.user} and workspace = ${caller.workspace} order by number desc`))

  route('GET import/:id', 'user', async (ask): Promise<ImportPreview> => {
    const { id, path } = fileOf(ask)
    const layout = db.get<{ layout: string }>(sql`select layout from importlayout where upload = ${id}`)
    return { id, type: 'productlist', ...layout && { import: JSON.parse(layout.layout) }, lines: await firstLinesOf(ask, path) }
  })

  route('POST import/:id', 'user', async (ask) => {
    const { id, path } = fileOf(ask)
    const layout = check(importLayout, ask.body)
    if (!mayImport(ask.caller.rights, layout.importType)) throw forbidden()
    if (!isComplete(layout)) check(importLayout, { ...layout, cols: null })
    const count = await importsInTurn(`business ${ask.caller.workspace}`, () => takeIn(ask, path, layout))
    return () => {
      db.run(sql`insert or replace into importlayout select id, ${layout} from upload where id = ${id}`)
      return { count }
    }
  })

  /** Imports all lines of a file, or none if one of them fails. Returns their number. */
  async function takeIn(ask: MemberAsk, path: string, layout: ImportLayout) {
    const { importType, accessRight, header } = layout
    const columns = columnsOf(layout)
    const timeZone = businessZone(db, ask.caller.workspace)
    const monthFirst = ask.language === 'en' && isMonthFirst(timeZone)
    const { file, count, portions } = await readList(path, { language: ask.language, columns, header, monthFirst })
    if (importType === 'importinvoice' || importType === 'importestimate') {
      const rows: Cells[] = []
      for await (const lines of portions()) {
        if (count > mostLines) throw new Refusal(413, 'tooManyLines')
        rows.push(...lines.map((line) => cellsOf(columns, line)))
      }
      const typeId = importType === 'importinvoice' ? ProjectType.Invoice : ProjectType.Estimate
      db.transaction(() => importDocument(house, ask, { typeId, file, rows }))
      return count
    }

    const run = records.begin(ask)
    const keep = lineSavers(house, ask, { run, accessRight, timeZone })[importType]
    try {
      for await (const lines of portions()) {
        if (!await hasRoom(settings.data)) throw new Refusal(507, 'diskFull')
        await inPortions(db, () => {
          const end = performance.now() + portionBudget
          while (lines.length && performance.now() < end) {
            const line = lines.shift()!
            const cells = cellsOf(columns, line)
            keep(cells, { uniqueId: cells[ImportColumn.UniqueId] as string | null, line: `${file} ${line.line}` })
          }
          return lines.length > 0
        })
      }
      db.transaction(run.end)
      return count
    } catch (failure) {
      await run.takeBack()
      throw failure
    }
  }
}
