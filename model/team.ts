import * as v from 'valibot'
import { TeamRole } from './accessRights'
import { amount, flag, id, oneOf, record, text } from './record'

const color = v.nullish(v.pipe(v.string(), v.regex(/^#[\da-f]{6}$/i)))

/** Somebody in the list of a business's people, and what a member or an invitation is changed by. */
export const teamMember = record({
  userName: text(512), email: text(256), phone: text(32), color, role: oneOf(TeamRole),
  suspended: flag, deleted: flag, qbEmployeeId: v.nullish(v.number()), clientId: id,
  /** What an hour of the member costs, and a mile or kilometre: new records of theirs begin with it. */
  defaultRate: amount, defaultMileageRate: amount,
})

/** A member or, with `isAGroup`, a team. */
export interface TeamMember extends v.InferOutput<typeof teamMember> {
  id?: number | null
  userId?: string | null
  /** The id of a team. */
  groupId?: number | null
  isAGroup?: boolean | null
  accepted?: boolean | null
  disabled?: boolean | null
  teamUsers?: TeamMember[]
  businessId?: number | null
  businessName?: string | null
}

/** A team, or the hidden group of those who are given one document. */
export const userGroup = record({ id, userName: text(255), color, isVisible: flag, projectId: id })
export interface UserGroup extends v.InferOutput<typeof userGroup> {
  /** The name as it is answered. */
  name?: string | null
  items?: UserGroupLink[]
}

/** Somebody's place in a group, whose id it has. */
export const userGroupLink = record({ id, userId: id, groupId: id })
export interface UserGroupLink extends v.InferOutput<typeof userGroupLink> {
  userName?: string | null
}

export interface QBEmployee { id: number, displayName: string }

/** The invitation that a link of a mail opens. */
export interface TeamInvitation {
  businessName: string
  userName: string
  /** Of a business to which whoever asks belongs already. */
  businessId?: number
}
