import type { TeamInvitation, TeamMember, UserGroup, UserGroupLink } from '../../model/team'
import type { SectionCode } from '../../model/user'
import { http } from '../core/http/http'

type Id = number | string

export interface TeamQuery {
  /** The section that asks: who sees only their own records there is answered themselves alone. */
  profileCode?: SectionCode
  /** Another business of the user than that of the page. */
  businessId?: number | null
  /** No teams. */
  usersOnly?: boolean
  /** In every state, of all businesses of the user. */
  includeDeleted?: boolean
}

/** The people of a business and its teams. */
export const teamService = {
  getTeamMembers: (query?: TeamQuery) => http.get<TeamMember[]>('team', query),
  /** By the user's id, or "default" for somebody new. */
  getTeamMember: (id: Id, query?: { email?: string, phone?: string }) => http.get<TeamMember>(`team/${id}`, query),
  /** Changes the fields that come along. */
  updateTeamMember: (member: Partial<TeamMember>) => http.put<void>(`team/${member.id}`, member),
  /** Suspends who is active, removes who is suspended, as the user saw them. */
  removeTeamMember: ({ id, suspended }: TeamMember) => http.delete<void>(`team/${id}`, { suspended }),
  getInvitation: (key: string) => http.get<TeamInvitation>(`team/${key}`),
  /** Joins a business, with the key of an invitation. */
  acceptTeamMember: (key: string, requestKey?: string) => http.put<void>(`team/${key}`, undefined, { requestKey }),
  /** Answers the id of their entry. */
  sendBusinessInvite: (businessId: Id, member: Partial<TeamMember>, requestKey?: string) =>
    http.post<{ id: number }>(`team/${businessId}`, member, { requestKey }),

  addGroup: (group: UserGroup, requestKey?: string) => http.post<UserGroup>('group', group, { requestKey }),
  updateGroup: (group: UserGroup) => http.put<UserGroup>('group', group),
  removeGroup: (group: UserGroup) => http.delete<void>(`group/${group.id}`, group),
  getUserGroup: (id: Id) => http.get<UserGroup>(`usergroup/${id}`),
  addUserGroup: (link: UserGroupLink) => http.post<void>('usergroup', link),
  removeUserGroup: (link: UserGroupLink) => http.delete<void>(`usergroup/${link.groupId}`, link),
}
