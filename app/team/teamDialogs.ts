import type { UserGroup } from '../../model/team'
import { askDialog } from '../core/dialogs/dialogs'
import { showError } from '../core/dialogs/errors'
import { underWait } from '../core/dialogs/waits'
import { broadcast } from '../core/events'
import { res } from '../core/texts/texts'
import TeamEditor from './TeamEditor.vue'
import { teamService } from './teamService'
import TeamSelection from './TeamSelection.vue'

interface SelectionRequest {
  /** Another one than that of the page. */
  businessId?: number | null
  /** By its id, or with those who are ticked at first. */
  group?: UserGroup
  /** Work is given to whoever is chosen. A team that has it so far stays as it is: the work gets a group of its own. */
  assigns?: { projectId?: number | string | null }
  /** So does a group that was made for work like this: other times of a series have it, too. */
  keepsGroup?: boolean
  readOnly?: boolean
  includeTeams?: boolean
}

/** Lets the user choose the members of a team, or who does some work; answers the group when that was changed, one person without an id. */
export async function showUserSelection({ group = {}, assigns, keepsGroup, ...options }: SelectionRequest) {
  try {
    const stored = group.id ? await underWait(() => teamService.getUserGroup(group.id!)) : group
    // A deleted team keeps its name, and all else that it was given.
    const isKept = assigns && (keepsGroup || stored.isVisible || stored.name)
    const changed = await askDialog<UserGroup>(TeamSelection, {
      title: res('TEAM.TEAMSELECTION'), props: { group: isKept ? { items: stored.items } : stored, assigns, ...options },
    })
    if (changed) broadcast('team/refresh')
    return changed
  } catch (failure) {
    showError(failure)
    return undefined
  }
}

/** Edits a team, or makes one in the business of the page, and on wish its members. */
export async function showTeamEditor(group: UserGroup = {}, businessId?: number | null) {
  const stored = await askDialog<{ group?: UserGroup, goesOn?: boolean }>(TeamEditor, {
    title: res(group.id ? 'TEAM.EDITTEAM' : 'TEAM.NEWTEAM'), props: { group },
  })
  if (stored?.goesOn) showUserSelection({ businessId, group: stored.group })
}
