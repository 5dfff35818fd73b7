import { TeamRole } from '../../model/accessRights'
import type { TeamMember } from '../../model/team'
import { authPersistence } from '../core/device/authPersistence'
import { res, type TextKey } from '../core/texts/texts'

export type Id = number | string | null | undefined

/** Who a record is given to: a member (`assignee`) or a team (`assigneeGroupId`). Without either, it is its owner's (`userId`). */
export interface Assigned {
  assignee?: Id
  assigneeGroupId?: number | null
  userId?: Id
  impersonateUserId?: Id
  /** The name of the assignee in documents and in appointments, also after they have left the business. */
  assigneeUserName?: string | null
  assigneeName?: string | null
}

/** An entry of a list of members and teams; `everyone` stands for all of them. */
type Entry = Pick<TeamMember, 'userId' | 'groupId' | 'isAGroup'> & { everyone?: true }

/** Ids come as text from the device and as numbers from the server. */
export const isSameId = (one: Id, other: Id) => !!one && String(one) === String(other)

const roles: [TeamRole, TextKey][] = [
  [TeamRole.Employee, 'ROLE.EMPLOYEE'], [TeamRole.Helper, 'ROLE.HELPER'], [TeamRole.Owner, 'ROLE.OWNER'],
  [TeamRole.Accountant, 'ROLE.ACCOUNTANT'], [TeamRole.Sales, 'ROLE.SALES'], [TeamRole.Admin, 'ROLE.ADMIN'],
]
/** Returns the roles that can be chosen. */
export const getUserRoles = () => roles.map(([id, name]) => ({ id, name: res(name) }))
export const roleName = (role?: TeamRole | null) => (getUserRoles().find(({ id }) => id === role) ?? getUserRoles()[0]).name

/** Returns the name of a member, or their mail address or phone number until they have entered a name. */
export const memberName = ({ userName, email, phone }: Pick<TeamMember, 'userName' | 'email' | 'phone'>) => userName || email || phone || ''

/** Finds the entry that a record is given to. Undefined if that member has left, or if the group was made for the record alone. */
export function getTeamMemberAssigneeModel<Item extends Entry>(list: Item[], record: Assigned = {}) {
  const { assignee, assigneeGroupId, userId, impersonateUserId } = record
  const member = (id: Id) => list.find((entry) => !entry.isAGroup && isSameId(entry.userId, id))
  if (assignee) return member(assignee)
  if (assigneeGroupId) return list.find((entry) => entry.isAGroup && isSameId(entry.groupId, assigneeGroupId))
  return list.find(({ everyone }) => everyone) ?? member(impersonateUserId ?? userId ?? authPersistence.getUserId())
}

/** Returns a choice as text, to keep it on the device: "5:" is a member, ":7" a team. */
export const serializeTeamMember = ({ userId, groupId, isAGroup }: Pick<Entry, 'isAGroup'> & { userId?: Id, groupId?: Id }) =>
  `${(!isAGroup && userId) || ''}:${(isAGroup && groupId) || ''}`

export function deserializeTeamMember(text: string) {
  const [userId, groupId, ...rest] = text.split(':')
  if (groupId === undefined || rest.length || !(userId || groupId)) return undefined
  return { userId: userId || null, assignee: userId || null, isAGroup: !!groupId, groupId: Number(groupId) || null }
}
