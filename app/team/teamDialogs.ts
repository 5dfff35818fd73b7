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
  /** The business of the team, if the page works in another one. */
  businessId?: number | null
  /** The id of a stored group, or the members who are ticked at first. */
  group?: UserGroup
  /** Work that is given to the chosen members. If a team has it, that team isn't changed: the work gets a new group. */
  assigns?: { projectId?: number | string | null }
  /** Never changes the stored group, even one made for this work: other appointments of the series may have it. */
  keepsGroup?: boolean
  readOnly?: boolean
  includeTeams?: boolean
}

/** Lets the user choose the members of a team, or who does some work. Returns the changed group; a single person has no group id. */
export async function showUserSelection({ group = {}, assigns, keepsGroup, ...options }: SelectionRequest) {
  try {
    const stored = group.id ? await underWait(() => teamService.getUserGroup(group.id!)) : group
    // A deleted team is hidden but still has a name. It isn't changed, because it may have other work.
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

/** Edits a team, or creates one in the current business. On request, the user then chooses its members. */
export async function showTeamEditor(group: UserGroup = {}, businessId?: number | null) {
  const stored = await askDialog<{ group?: UserGroup, goesOn?: boolean }>(TeamEditor, {
    title: res(group.id ? 'TEAM.EDITTEAM' : 'TEAM.NEWTEAM'), props: { group },
  })
  if (stored?.goesOn) showUserSelection({ businessId, group: stored.group })
}
