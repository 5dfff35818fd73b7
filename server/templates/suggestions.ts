import * as v from 'valibot'
import { AsidePanel } from '../../model/forms/asidePanel'
import { asideActions, type DashboardPanel } from '../../model/home'
import { requiredNumber } from '../../model/record'
import { chosenTrades } from '../business/trades'
import { sql } from '../core/database'
import type { Server } from '../core/server'
import { check } from '../core/httpError'
import type { RequestContext } from '../core/route'

/**
 * Returns a row of templates for the caller: only the own ones, or public ones too. Those for the chosen trades come first, then the most
 * used ones. If there are no templates, there is no row.
 */
export function templateRows({ db, items }: Server, ctx: RequestContext, selector: 'quaform' | 'quaform,!public'): DashboardPanel[] {
  const usesOf = (template: number) => db.get<{ uses: number }>(sql`select uses from templateuse where project = ${template}`)?.uses ?? 0
  const chosen = chosenTrades(ctx.language, ctx.query.trade)
  const others = items.find(ctx, { selector, take: 100 }).filter(({ projectId }) => String(projectId) !== ctx.query.projectId)
  const found = others.map((item) => ({
    item, uses: usesOf(item.projectId!), isWanted: Number(chosen.some(({ id }) => item.services?.some((trade) => trade.id === id))),
  }))
  const tiles = found.sort((a, b) => b.isWanted - a.isWanted || b.uses - a.uses).slice(0, 10).map(({ item }) => {
    const { label, imageId } = items.productOf(ctx, item)
    return {
      type: 'form', title: label, action: 'open-form', url: `template/${item.projectId}`, options: { projectId: item.projectId! },
      ...!!imageId && { img: `vostrand/images/${imageId}-512x512.jpg` },
    }
  })
  return tiles.length ? [{ type: 'forms', titleRes: 'MENU.FORMS', items: tiles }] : []
}

export function noteUse({ db }: Server, template: number) {
  db.run(sql`insert into templateuse values (${template}, 1) on conflict (project) do update set uses = uses + 1`)
}

/** Adds the routes for what is shown beside a template: actions to begin a document, and other templates. */
export function suggestions(server: Server) {
  const { route, db, documents } = server
  db.run(sql`create table if not exists templateuse (project integer primary key references project on delete cascade, uses integer not null)`)

  route('GET aside', 'anyone', (ctx) => {
    const { pannel } = check(v.object({ pannel: v.pipe(requiredNumber, v.enum(AsidePanel)) }), ctx.query)
    return { aside: { rows: pannel === AsidePanel.AsideAdd ? [{ type: 'quick-actions', items: asideActions }] : templateRows(server, ctx, 'quaform') } }
  })

  /** Returns the item of the catalogue to which a template belongs. */
  route('GET projecthistory/:id', 'anyone', (ctx) => {
    // These forms are built into the server and have no item.
    if (['contact', 'element', 'labor'].includes(ctx.params.id)) return {}
    const item = db.get<{ id: number }>(sql`select id from item where projectId = ${documents.read(ctx, ctx.params.id).id} order by id`)
    return { productMappingId: item?.id }
  })
}
