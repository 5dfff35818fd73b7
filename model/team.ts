import * as v from 'valibot'
import { TeamRole } from './accessRights'
import { amount, flag, id, oneOf, record, text } from './record'

const color = v.nullish(v.pipe(v.string(), v.regex(/^#[\da-f]{6}$/i)))

/** A member of a business or an invitation, in lists and in requests that change them. */
export const teamMember = record({
  userName: text(512), email: text(256), phone: text(32), color, role: oneOf(TeamRole),
  suspended: flag, deleted: flag, qbEmployeeId: v.nullish(v.number()), clientId: id,
  /** Cost of an hour of the member's work, and of a mile or kilometre. New records of the member start with these rates. */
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

/** A team, or the hidden group of people who are assigned to one document. */
export const userGroup = record({ id, userName: text(255), color, isVisible: flag, projectId: id })
export interface UserGroup extends v.InferOutput<typeof userGroup> {
  /** The same as `userName`; only answers of the server have it. */
  name?: string | null
  items?: UserGroupLink[]
}

/** Membership of a user in the group `id`. A request with `groupId` in place of `userId` adds all members of that team. */
export const userGroupLink = record({ id, userId: id, groupId: id })
export interface UserGroupLink extends v.InferOutput<typeof userGroupLink> {
  userName?: string | null
}

export interface QBEmployee { id: number, displayName: string }

/** The invitation that the link in a mail opens. */
export interface TeamInvitation {
  businessName: string
  userName: string
  /** Set when the user already belongs to the business. */
  businessId?: number
}
