import * as v from 'valibot'
import { portfolioItem, portfolioLists, type PortfolioItem, type PortfolioType, type Showroom } from '../../model/business'
import { picturesOf } from '../attachments/picturesOf'
import { sql } from '../core/database'
import type { House } from '../core/house'
import { check } from '../core/refusal'
import { resource } from '../core/resource'
import type { MemberAsk } from '../core/route'

const types = Object.keys(portfolioLists) as PortfolioType[]

/** Adds the routes for licences, insurances and finished jobs of businesses. Returns a function that reads those of one business. */
export function portfolios(house: House) {
  const { route } = house
  const pictures = picturesOf(house, types, ({ caller }) => caller.isOwner)
  const entries = resource(house, 'portfolio', { record: portfolioItem, pictures })

  route('POST portfolio', 'owner', (ask) => entries.create(ask, ask.body))
  route('PUT portfolio', 'owner', (ask) => {
    const { id, name, number } = check(v.partial(portfolioItem), ask.body)
    return entries.change(ask, id, { name, number })
  })
  route('DELETE portfolio/:id', 'owner', (ask: MemberAsk) => entries.remove(ask, ask.params.id))

  /** Finished jobs have many pictures, so only the page of the business shows them. Licences and insurances also appear with documents. */
  return (workspace: number, withJobs: boolean): Pick<Showroom, typeof portfolioLists[PortfolioType]> => {
    const shown = types.filter((type) => withJobs || type !== 'portfolio')
    const found = entries.find(sql`workspace = ${workspace} order by id`).filter(({ type }) => shown.includes(type))
    const images = pictures.of(found.map(({ id }) => id))
    const all = found.map(({ id, type, name, number }): PortfolioItem => ({ id, type, name, number, images: images.get(id) }))
    return Object.fromEntries(shown.map((type) => [portfolioLists[type], all.filter((entry) => entry.type === type)]))
  }
}
