import * as v from 'valibot'
import { guestProfile, type UserProfile } from '../../model/user'
import { userProfile } from '../../model/userRecords'
import { businessIn } from './businessOf'
import { businessesOf } from './businesses'
import { sql } from '../core/database'
import type { House } from '../core/house'
import { isOwner, profileOf } from '../core/members'
import { check, forbidden, notFound } from '../core/refusal'
import type { MemberAsk } from '../core/route'

/** Until the profile says otherwise, lines have descriptions, and what is typed by hand can be found as an item next time. */
const memberWishes = { allowItemDescription: true, defaultAutoCreateItems: true }

/** What follows from the role or tells about the business is nobody's to change. */
const computed = [
  'canInvite', 'canEditTax', 'canEditWorklogRate', 'canEditMileageRate', 'canEditBackgroundGPSFreqSec', 'hasBanks', 'jobsPrices', 'createdOn',
  'userId', 'workspace', 'businessId', 'businessIds', 'businessName', 'businessLogoId', 'businessAddressLine1',
  'businessCity',
]
const chosen = Object.keys(userProfile.entries).filter((field) => !computed.includes(field))
const ownPosition = ['backgroundGPSFreqSec', 'backgroundGPSKeepOnHighFreq']

/** What each member of a business sees, changes and begins with. */
export function profiles(house: House) {
  const { route, db } = house

  /** Whose profile is asked for, and where: the own one, or that of somebody who works for the caller. */
  function subject({ caller }: MemberAsk, named: { businessId?: unknown, userId?: unknown }) {
    const [workspace, user] = [Number(named.businessId) || caller.workspace, Number(named.userId) || caller.user]
    if (user !== caller.user && !isOwner(db, workspace, caller.user)) throw forbidden()
    const known = db.get<{ createdOn: string, guest: string | null, profile: string, settings: string }>(sql`
      select createdOn, guest, profile, settings from colleague join user on user.id = user
      where colleague.workspace = ${workspace} and user = ${user}`)
    if (!known) throw notFound()
    return { workspace, user, ...known }
  }

  route('GET profile', 'user', (ask): UserProfile => {
    const { workspace, user, createdOn, guest, settings } = subject(ask, ask.query)
    const business = businessIn(db, workspace)
    const { backgroundGPSFreqSec = 0 } = JSON.parse(settings)
    return {
      ...guestProfile(createdOn), ...guest === null && memberWishes, backgroundGPSFreqSec, ...profileOf(db, { workspace, user }),
      hasBanks: !!house.settings.demoBank,
      userId: user, workspace, businessId: business && workspace, businessIds: businessesOf(house, user, workspace),
      businessName: business?.name, businessLogoId: business?.logoId,
      businessAddressLine1: business?.addressLine1, businessCity: business?.city,
    }
  })

  route('PUT profile', 'account', (ask) => {
    const sent = check(v.partial(userProfile), ask.body) as Record<string, unknown>
    const { workspace, user, profile } = subject(ask, sent)
    const mayChoose = isOwner(db, workspace, ask.caller.user) || profileOf(db, { workspace, user }).canInvite
    const fields = (mayChoose ? chosen : ownPosition).filter((field) => field in sent)
    const next = { ...JSON.parse(profile), ...Object.fromEntries(fields.map((field) => [field, sent[field]])) }
    db.run(sql`update colleague set profile = ${next} where workspace = ${workspace} and user = ${user}`)
  })
}
