import * as v from 'valibot'
import type { TeamRole } from '../../model/accessRights'
import { guestProfile, type UserProfile } from '../../model/user'
import { userProfile } from '../../model/userRecords'
import { businessIn } from './businessOf'
import { businessesOf } from './businesses'
import { businessZone } from './businessZone'
import { sql } from '../core/database'
import type { Server } from '../core/server'
import { isOwner, profileOf } from '../core/members'
import { check, forbidden, notFound } from '../core/httpError'
import { withRights } from '../core/rights'
import type { MemberContext } from '../core/route'

/** Default settings of accounts: lines have descriptions, and lines that are typed by hand become items of the catalogue. */
const memberWishes = { allowItemDescription: true, defaultAutoCreateItems: true }

/** Fields that nobody can change, since they follow from the role or describe the business. */
const computed = [
  'canInvite', 'canEditTax', 'canEditWorklogRate', 'canEditMileageRate', 'canEditBackgroundGPSFreqSec', 'hasBanks', 'jobsPrices', 'createdOn',
  'userId', 'workspace', 'businessId', 'businessIds', 'businessName', 'businessLogoId', 'businessAddressLine1',
  'businessCity', 'timeZone',
]
const chosen = Object.keys(userProfile.entries).filter((field) => !computed.includes(field))
const ownPosition = ['backgroundGPSFreqSec', 'backgroundGPSKeepOnHighFreq']

/** Adds the routes for the profiles of members: their rights and default settings in a business. */
export function profiles(server: Server) {
  const { route, db } = server

  /** Returns the user and the business whose profile is requested: the caller's own, or that of a member whose business the caller owns. */
  function subject({ caller }: MemberContext, named: { businessId?: unknown, userId?: unknown }) {
    const [workspace, user] = [Number(named.businessId) || caller.workspace, Number(named.userId) || caller.user]
    if (user !== caller.user && !isOwner(db, workspace, caller.user)) throw forbidden()
    const known = db.get<{ role: TeamRole, createdOn: string, guest: string | null, profile: string, settings: string }>(sql`
      select role, createdOn, guest, profile, settings from colleague join user on user.id = user
      where colleague.workspace = ${workspace} and user = ${user}`)
    if (!known) throw notFound()
    return { workspace, user, ...known }
  }

  route('GET profile', 'user', (ctx): UserProfile => {
    const { workspace, user, role, createdOn, guest, profile, settings } = subject(ctx, ctx.query)
    const business = businessIn(db, workspace)
    const { backgroundGPSFreqSec = 0 } = JSON.parse(settings)
    return {
      ...guestProfile(createdOn), ...guest === null && memberWishes, backgroundGPSFreqSec, ...withRights(role, JSON.parse(profile)),
      hasBanks: !!server.settings.demoBank,
      userId: user, workspace, businessId: business && workspace, businessIds: businessesOf(server, user, workspace),
      businessName: business?.name, businessLogoId: business?.logoId,
      businessAddressLine1: business?.addressLine1, businessCity: business?.city, timeZone: businessZone(db, workspace),
    }
  })

  route('PUT profile', 'account', (ctx) => {
    const sent = check(v.partial(userProfile), ctx.body) as Record<string, unknown>
    const { workspace, user, profile } = subject(ctx, sent)
    const mayChoose = isOwner(db, workspace, ctx.caller.user) || profileOf(db, { workspace, user }).canInvite
    const fields = (mayChoose ? chosen : ownPosition).filter((field) => field in sent)
    const next = { ...JSON.parse(profile), ...Object.fromEntries(fields.map((field) => [field, sent[field]])) }
    db.run(sql`update colleague set profile = ${next} where workspace = ${workspace} and user = ${user}`)
  })
}
