import type { TeamMember, UserGroup } from '../../model/team'
import { createOnce } from '../core/records/createOnce'
import { isSameId, type Id } from './teamMembers'
import { teamService } from './teamService'

/** What is known of somebody before the list of members has arrived. */
export type ChosenUser = Pick<TeamMember, 'userName'> & { userId?: Id, groupId?: Id }

const isIn = (members: ChosenUser[], { userId }: ChosenUser) => members.some((member) => isSameId(member.userId, userId))
export const areSame = (one: ChosenUser[], other: ChosenUser[]) => one.length === other.length && one.every((member) => isIn(other, member))

/**
 * Stores who belongs to a team or, with `assigns`, who does some work. What a failure has left undone is done by the next try.
 * Answers the group; one person alone, and a whole team that was `ticked`, need none of their own.
 */
export function storeGroup(group: UserGroup, assigns?: { projectId?: Id }) {
  const once = createOnce()
  let stored = group.id ? group : undefined
  return async (chosen: ChosenUser[], ticked?: TeamMember): Promise<UserGroup> => {
    if (assigns && ticked && areSame(ticked.teamUsers ?? [], chosen)) return { id: ticked.groupId, name: ticked.userName, items: chosen }
    if (assigns && chosen.length === 1) return { items: chosen }
    stored ??= await once((key) => teamService.addGroup({ isVisible: false, ...assigns }, key))
    const id = stored.id!
    const { items: links = [] } = await teamService.getUserGroup(id)
    await Promise.all([
      ...chosen.filter((member) => !isIn(links, member)).map(({ userId }) => teamService.addUserGroup({ id, groupId: id, userId })),
      ...links.filter((link) => !isIn(chosen, link)).map(teamService.removeUserGroup),
    ])
    if (group.id && assigns) await teamService.updateGroup({ id, ...assigns })
    return { ...stored, items: chosen }
  }
}
