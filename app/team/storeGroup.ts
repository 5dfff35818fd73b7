import type { TeamMember, UserGroup } from '../../model/team'
import { createOnce } from '../core/records/createOnce'
import { isSameId, type Id } from './teamMembers'
import { teamService } from './teamService'

/** A member as far as known before the list of members is loaded. */
export type ChosenUser = Pick<TeamMember, 'userName'> & { userId?: Id, groupId?: Id }

const isIn = (members: ChosenUser[], { userId }: ChosenUser) => members.some((member) => isSameId(member.userId, userId))
export const areSame = (one: ChosenUser[], other: ChosenUser[]) => one.length === other.length && one.every((member) => isIn(other, member))

/**
 * Returns a function that saves the members of a team or, with `assigns`, who does some work. After a failure, call it again to
 * complete the rest. It returns the group; a single person, or a whole team that was `ticked`, needs no new group.
 */
export function storeGroup(group: UserGroup, assigns?: { projectId?: Id }) {
  const once = createOnce()
  let stored = group.id ? group : undefined
  const before: ChosenUser[] = stored?.items ?? []
  /** The members that the user has added or removed, also in tries that failed. A colleague may have changed others meanwhile. */
  const changed: ChosenUser[] = []
  return async (chosen: ChosenUser[], ticked?: TeamMember): Promise<UserGroup> => {
    if (assigns && ticked && areSame(ticked.teamUsers ?? [], chosen)) return { id: ticked.groupId, name: ticked.userName, items: chosen }
    if (assigns && chosen.length === 1) return { items: chosen }
    stored ??= await once((key) => teamService.addGroup({ isVisible: false, ...assigns }, key))
    const id = stored.id!
    const { items: links = [] } = await teamService.getUserGroup(id)
    changed.push(...chosen.filter((member) => !isIn(before, member)), ...before.filter((member) => !isIn(chosen, member)))
    await Promise.all([
      ...chosen.filter((member) => isIn(changed, member) && !isIn(links, member))
        .map(({ userId }) => teamService.addUserGroup({ id, groupId: id, userId })),
      ...links.filter((link) => isIn(changed, link) && !isIn(chosen, link)).map(teamService.removeUserGroup),
    ])
    if (group.id && assigns) await teamService.updateGroup({ id, ...assigns })
    return { ...stored, items: chosen }
  }
}
