import * as v from 'valibot'
import { portfolioItem, portfolioLists, type PortfolioItem, type PortfolioType, type Showroom } from '../../model/business'
import { sql } from '../core/database'
import type { House } from '../core/house'
import { check, forbidden, notFound } from '../core/refusal'
import { resource } from '../core/resource'
import type { MemberAsk } from '../core/route'

const types = Object.keys(portfolioLists) as PortfolioType[]

/** Licences, insurances and finished jobs, with the pictures that a business shows of them. Answers those of one business. */
export function portfolios(house: House) {
  const { route, db, uploads } = house
  const entries = resource(house, 'portfolio', {
    record: portfolioItem,
    remove({ old: { id, type } }) { db.run(sql`delete from upload where kind = ${type} and record = ${id}`) },
  })
  const withImages = (entry: PortfolioItem): PortfolioItem => ({ ...entry, images: uploads.images(entry.type, Number(entry.id)) })

  for (const type of types) uploads.heldBy(type, {
    find(ask, id) {
      const found = entries.own(ask, id)
      if (!ask.caller.isOwner) throw forbidden()
      if (found.entry.type !== type) throw notFound()
      return found
    },
  })

  route('POST portfolio', 'owner', (ask) => withImages(entries.create(ask, ask.body)))
  route('PUT portfolio', 'owner', (ask) => {
    const { id, name, number } = check(v.partial(portfolioItem), ask.body)
    return withImages(entries.change(ask, id, { name, number }))
  })
  route('DELETE portfolio/:id', 'owner', (ask: MemberAsk) => entries.remove(ask, ask.params.id))

  /** Jobs with their many pictures are for the page alone: every document asks for the rest. */
  return (workspace: number, withJobs: boolean): Pick<Showroom, typeof portfolioLists[PortfolioType]> => {
    const all = entries.find(sql`workspace = ${workspace} order by id`).map(({ id, type, name, number }) => ({ id, type, name, number }))
    const shown = types.filter((type) => withJobs || type !== 'portfolio')
    return Object.fromEntries(shown.map((type) => [portfolioLists[type], all.filter((entry) => entry.type === type).map(withImages)]))
  }
}
