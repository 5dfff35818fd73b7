import { computed, reactive, shallowRef, watch } from 'vue'
import type { TeamMember } from '../../model/team'
import type { MenuItem } from '../controls/buttons/menuItem'
import { on } from '../core/events'
import { screen } from '../core/navigation/router'
import { userState } from '../core/pageState'
import { res } from '../core/texts/texts'
import { isSignedIn } from '../core/user/signedIn'
import { getTeamMemberAssigneeModel, memberName, type Assigned } from './teamMembers'
import { teamService, type TeamQuery } from './teamService'

declare module '../core/events' {
  interface Events {
    /** Members or teams of the business have changed: every open list of them is read again. */
    'team/refresh': void
  }
}

/** A member or a team to choose, in a menu or in the row above a calendar; `everyone` stands for all of them. */
export interface TeamMenuItem extends MenuItem, Pick<TeamMember, 'userId' | 'groupId' | 'email' | 'phone' | 'isAGroup' | 'color'> {
  label: string
  everyone?: true
}

interface Options extends TeamQuery {
  /** Adds "Everyone" as the first entry. */
  includeEveryone?: boolean
}

type Target = () => Assigned | undefined
type OnSelect = (item: TeamMenuItem) => void

/** Returns menu items for all members and teams. Choosing one assigns the record to them. */
export async function getTeamMembersPopupItems({ includeEveryone, ...query }: Options, record: Target, onSelect?: OnSelect) {
  const members = await teamService.getTeamMembers(query)
  const items: TeamMenuItem[] = members.map(({ userId, groupId, email, phone, isAGroup, color, userName }) =>
    ({ userId, groupId, email, phone, isAGroup, color, label: memberName({ userName, email, phone }) }))
  if (includeEveryone && items.length) items.unshift({ label: res('TEAM.ALL'), everyone: true })
  for (const item of items) {
    item.selected = () => getTeamMemberAssigneeModel(items, record()) === item
    item.callback = () => {
      const { userId = null, groupId = null, isAGroup } = item
      Object.assign(record()!, query.usersOnly ? { userId } : { assignee: userId, assigneeGroupId: isAGroup ? groupId : null })
      onSelect?.(item)
    }
  }
  return items
}

/**
 * Returns the members and teams as a menu for <MemberMenu> that stays up to date:
 * memberMenu({ profileCode: 'job' }, () => view.project, save)
 * The menu is empty until the members are loaded, and for visitors without an account.
 */
export function memberMenu(options: Options, record: Target, onSelect?: OnSelect) {
  const items = shallowRef<TeamMenuItem[]>([])
  async function load() {
    if (isSignedIn()) items.value = await getTeamMembersPopupItems(options, record, onSelect).catch(() => items.value)
  }
  on('team/refresh', load)
  on('refresh', load)
  on('back-online', load)
  load()
  const chosen = computed(() => getTeamMemberAssigneeModel(items.value, record()))
  return reactive({
    items, chosen,
    /** The record belongs to somebody who isn't in the list, such as a member who has left. */
    isElsewhere: computed(() => items.value.length > 0 && !chosen.value),
  })
}
export type MemberMenu = ReturnType<typeof memberMenu>

/** The last filter of each list, by its path: restored when the user comes back from an entry. */
const left = userState(() => ({ choices: {} as Partial<Record<string, Assigned>> }))

function choiceOfList() {
  const { path } = screen.route
  if (!screen.cameBack || !left.choices[path]) left.choices[path] = {}
  return left.choices[path]!
}

/**
 * Returns a menu that filters a list: const members = memberFilter('client'); pagedList(..., { filters: members.query })
 * The choice is written to `record`; a screen can pass its own one to remember the choice in another way.
 */
export function memberFilter(profileCode: TeamQuery['profileCode'], record: Assigned = choiceOfList()) {
  const menu = memberMenu({ profileCode, includeEveryone: true }, () => record)
  // Clear the filter if the chosen member has left: the menu couldn't show that name.
  watch(() => menu.isElsewhere, (isGone) => {
    if (isGone) Object.assign(record, { assignee: null, assigneeGroupId: null })
  })
  return Object.assign(menu, { record, query: () => ({ userIdFilter: record.assignee, groupIdFilter: record.assigneeGroupId }) })
}
