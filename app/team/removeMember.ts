import type { TeamMember } from '../../model/team'
import { showError } from '../core/dialogs/errors'
import { alert, confirmDelete } from '../core/dialogs/messages'
import { underWait } from '../core/dialogs/waits'
import { broadcast } from '../core/events'
import type { ApiResponse } from '../core/http/response'
import { escapeMarkup } from '../core/texts/markup'
import { res } from '../core/texts/texts'
import { memberName } from './teamMembers'
import { teamService } from './teamService'

/** Asks the user, then suspends an active member or removes a suspended one. Returns whether that was done. */
export async function showRemoveTeamMember(member: TeamMember) {
  const { suspended } = member
  const [first, last, action] = suspended
    ? ['QV.REMOVECONFIRM1', 'QV.DELETECONFIRM2', 'QV.REMOVE'] as const
    : ['QV.REMOVECONFIRM1SUSPEND', 'QV.DELETECONFIRM2NOPERM', 'QV.SUSPEND'] as const
  const confirmMsg = res(first) + escapeMarkup(memberName(member)) + res(last)
  if (!await confirmDelete({ caption: res(action), confirmMsg, confirmText: action })) return false
  try {
    await underWait(() => teamService.removeTeamMember(member))
  } catch (failure) {
    if ((failure as ApiResponse).data?.cantDeleteOwner) alert({ caption: res('QV.DELETE'), msg: res('SETTINGS.CANTDELETEOWNER') })
    else showError(failure)
    return false
  }
  broadcast('team/refresh')
  return true
}
