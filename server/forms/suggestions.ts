import * as v from 'valibot'
import { ProjectStatus } from '../../model/documents/projectStatus'
import { ProjectType } from '../../model/documents/projectType'
import { AsidePanel } from '../../model/forms/asidePanel'
import { asideActions, type DashboardPanel } from '../../model/home'
import { digits } from '../../model/record'
import { sql } from '../core/database'
import type { House } from '../core/house'
import { check } from '../core/refusal'
import type { Ask } from '../core/route'

/** A row of the templates that the caller may fill in, those used most first; none when there are none. */
export function templateRows({ documents }: House, ask: Ask): DashboardPanel[] {
  const { items } = documents.list(ask, {
    where: sql`typeId = ${ProjectType.Form} and status <> ${ProjectStatus.Deleted}`, take: 10,
    order: sql`(select uses from templateuse where templateuse.project = project.id) desc nulls last, id desc`,
  })
  const tiles = items.map(({ id, name, design }) => ({
    type: 'form', title: name ?? '', action: 'open-form', url: `template/${id}`, options: { projectId: id },
    ...design?.imageId && { img: `vostrand/images/${design.imageId}-512x512.jpg` },
  }))
  return tiles.length ? [{ type: 'forms', titleRes: 'MENU.FORMS', items: tiles }] : []
}

export function noteUse({ db }: House, template: number) {
  db.run(sql`insert into templateuse values (${template}, 1) on conflict (project) do update set uses = uses + 1`)
}

/** What stands beside a template: documents to begin with it, and more templates. */
export function suggestions(house: House) {
  const { route, db } = house
  db.run(sql`create table if not exists templateuse (project integer primary key references project on delete cascade, uses integer not null)`)

  route('GET aside', 'anyone', (ask) => {
    const { pannel } = check(v.object({ pannel: v.pipe(digits, v.enum(AsidePanel)) }), ask.query)
    return { aside: { rows: pannel === AsidePanel.AsideAdd ? [{ type: 'quick-actions', items: asideActions }] : templateRows(house, ask) } }
  })
}
