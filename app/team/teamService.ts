import type { TeamInvitation, TeamMember, UserGroup, UserGroupLink } from '../../model/team'
import type { SectionCode } from '../../model/user'
import { http } from '../core/http/http'

type Id = number | string

export interface TeamQuery {
  /** The section that needs the list. Users who only see their own records there get a list with only themselves. */
  profileCode?: SectionCode
  /** Another business of the user, in place of the current one. */
  businessId?: number | null
  /** Leaves out the teams. */
  usersOnly?: boolean
  /** Returns members in every state, such as suspended or invited ones, of all businesses of the user. */
  includeDeleted?: boolean
}

/** The people of a business and its teams. */
export const teamService = {
  getTeamMembers: (query?: TeamQuery) => http.get<TeamMember[]>('team', query),
  /** Returns a member by the user's id, or with "default" the first values for a new one. */
  getTeamMember: (id: Id, query?: { email?: string, phone?: string }) => http.get<TeamMember>(`team/${id}`, query),
  /** Changes only the given fields. */
  updateTeamMember: (member: Partial<TeamMember>) => http.put<void>(`team/${member.id}`, member),
  /** Suspends an active member, removes a suspended one. `suspended` is what the user saw, so that a repeated request doesn't do both. */
  removeTeamMember: ({ id, suspended }: TeamMember) => http.delete<void>(`team/${id}`, { suspended }),
  getInvitation: (key: string) => http.get<TeamInvitation>(`team/${key}`),
  /** Joins a business, with the key of an invitation. */
  acceptTeamMember: (key: string, requestKey?: string) => http.put<void>(`team/${key}`, undefined, { requestKey }),
  /** Invites a member and returns the id of their entry. */
  sendBusinessInvite: (businessId: Id, member: Partial<TeamMember>, requestKey?: string) =>
    http.post<{ id: number }>(`team/${businessId}`, member, { requestKey }),

  addGroup: (group: UserGroup, requestKey?: string) => http.post<UserGroup>('group', group, { requestKey }),
  updateGroup: (group: UserGroup) => http.put<UserGroup>('group', group),
  removeGroup: (group: UserGroup) => http.delete<void>(`group/${group.id}`, group),
  getUserGroup: (id: Id) => http.get<UserGroup>(`usergroup/${id}`),
  addUserGroup: (link: UserGroupLink) => http.post<void>('usergroup', link),
  removeUserGroup: (link: UserGroupLink) => http.delete<void>(`usergroup/${link.groupId}`, link),
}
