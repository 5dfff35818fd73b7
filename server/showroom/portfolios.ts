import * as v from 'valibot'
import { portfolioItem, portfolioLists, type PortfolioItem, type PortfolioType, type Showroom } from '../../model/business'
import { picturesOf } from '../attachments/picturesOf'
import { sql } from '../core/database'
import type { Server } from '../core/server'
import { check } from '../core/httpError'
import { resource } from '../core/resource'
import type { MemberContext } from '../core/route'

const types = Object.keys(portfolioLists) as PortfolioType[]

/** Adds the routes for licences, insurances and finished jobs of businesses. Returns a function that reads those of one business. */
export function portfolios(server: Server) {
  const { route } = server
  const pictures = picturesOf(server, types, ({ caller }) => caller.isOwner)
  const entries = resource(server, 'portfolio', { record: portfolioItem, pictures })

  route('POST portfolio', 'owner', (ctx) => entries.create(ctx, ctx.body))
  route('PUT portfolio', 'owner', (ctx) => {
    const { id, name, number } = check(v.partial(portfolioItem), ctx.body)
    return entries.change(ctx, id, { name, number })
  })
  route('DELETE portfolio/:id', 'owner', (ctx: MemberContext) => entries.remove(ctx, ctx.params.id))

  /** Finished jobs have many pictures, so only the page of the business shows them. Licences and insurances also appear with documents. */
  return (workspace: number, withJobs: boolean): Pick<Showroom, typeof portfolioLists[PortfolioType]> => {
    const shown = types.filter((type) => withJobs || type !== 'portfolio')
    const found = entries.find(sql`workspace = ${workspace} order by id`).filter(({ type }) => shown.includes(type))
    const images = pictures.of(found.map(({ id }) => id))
    const all = found.map(({ id, type, name, number }): PortfolioItem => ({ id, type, name, number, images: images.get(id) }))
    return Object.fromEntries(shown.map((type) => [portfolioLists[type], all.filter((entry) => entry.type === type)]))
  }
}
