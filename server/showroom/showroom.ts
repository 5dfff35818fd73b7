import { publicFields, streetFields, type Showroom } from '../../model/business'
import { businessIn, isPublic } from '../business/businessOf'
import { businessZone } from '../business/businessZone'
import { bannerIdOf } from '../business/directory'
import { servicesOf } from '../business/offeredServices'
import type { Server } from '../core/server'
import { isMember, ownersOf, userName } from '../core/members'
import type { RequestContext } from '../core/route'
import { portfolios } from './portfolios'

/** Adds the routes for the page of a business. Documents also use it, to show clients who has sent them. */
export function showroom(server: Server) {
  const { route, db, links } = server
  const portfoliosOf = portfolios(server)

  function read({ caller, language, query: { shareId } }: RequestContext, id?: string): Showroom {
    const senders = shareId ? links.flatMap((link) => link(shareId)?.showroom ?? []).map(Number) : []
    const workspace = id ? Number(id) : senders[0] ?? caller?.workspace
    if (!workspace) return {}
    const settings = businessIn(db, workspace)
    const isKnown = senders.includes(workspace) || (!!caller && isMember(db, workspace, caller.user))
    if (!isKnown && !isPublic(db, workspace)) return {}
    // Without a described business, documents show the name of the owner.
    if (!settings && !senders.length && !id) return {}
    const zone = isKnown && { timeZone: businessZone(db, workspace) }
    if (!settings) return { ...!senders.length && { id: workspace }, name: userName(db, ownersOf(db, workspace)[0]), ...zone }
    return {
      ...Object.fromEntries([...publicFields, ...isKnown ? streetFields : []].map((field) => [field, settings[field]])),
      id: workspace, bannerId: bannerIdOf(db, workspace), canEdit: caller?.workspace === workspace && caller.isOwner,
      services: servicesOf(db, workspace, language), ...zone,
      ...portfoliosOf(workspace, !!id && !shareId),
    }
  }
  route('GET showroom', 'anyone', (ctx) => read(ctx))
  route('GET showroom/:id', 'anyone', (ctx) => read(ctx, ctx.params.id))
}
