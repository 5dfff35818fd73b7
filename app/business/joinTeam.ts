import type { TeamInvitation } from '../../model/team'
import { authPersistence } from '../core/device/authPersistence'
import { askDialog } from '../core/dialogs/dialogs'
import { showError } from '../core/dialogs/errors'
import { underWait } from '../core/dialogs/waits'
import type { ApiResponse } from '../core/http/response'
import { pageState } from '../core/pageState'
import { res } from '../core/texts/texts'
import { getUserProfile } from '../core/user/profile'
import { isSignedIn } from '../core/user/signedIn'
import { teamService } from '../team/teamService'
import { activateBusinessId } from './activateBusiness'
import JoinTeam from './JoinTeam.vue'

const state = pageState(() => ({ asking: undefined as Promise<boolean> | undefined }))

/**
 * Asks invited users to join the team, once they have an account. If they are members already, only switches to that business.
 * Returns whether they are members.
 */
export const joinTeam = () => (state.asking ??= ask().finally(() => { state.asking = undefined }))

async function ask(): Promise<boolean> {
  const key = authPersistence.getValue('JoinTeam')
  if (!key || !isSignedIn()) return false
  let invitation: TeamInvitation
  try {
    invitation = await underWait(() => teamService.getInvitation(key))
  } catch (failure) {
    // Forget a key that isn't valid. If only the connection was lost, the next visit of the home screen tries again.
    if ((failure as ApiResponse).status === 400) authPersistence.setValue('JoinTeam', null)
    showError(failure)
    return false
  }
  if (invitation.businessId) {
    authPersistence.setValue('JoinTeam', null)
    if (getUserProfile().workspace !== invitation.businessId) await activateBusinessId(invitation.businessId).catch(showError)
    return true
  }
  return !!await askDialog<boolean>(JoinTeam, { title: res('JOIN.TITLE'), popupStyle: true, props: { invitation, invitationKey: key } })
}
