import type { TeamInvitation } from '../../model/team'
import { authPersistence } from '../core/device/authPersistence'
import { askDialog } from '../core/dialogs/dialogs'
import { showError } from '../core/dialogs/errors'
import { underWait } from '../core/dialogs/waits'
import type { Answer } from '../core/http/answer'
import { pageState } from '../core/pageState'
import { res } from '../core/texts/texts'
import { getUserProfile } from '../core/user/profile'
import { isSignedIn } from '../core/user/signedIn'
import { teamService } from '../team/teamService'
import { activateBusinessId } from './activateBusiness'
import JoinTeam from './JoinTeam.vue'

const state = pageState(() => ({ asking: undefined as Promise<boolean> | undefined }))

/**
 * Asks whoever was invited into a team, once they have an account; who belongs to it already goes on there.
 * Answers whether they are in.
 */
export const joinTeam = () => (state.asking ??= ask().finally(() => { state.asking = undefined }))

async function ask(): Promise<boolean> {
  const key = authPersistence.getValue('JoinTeam')
  if (!key || !isSignedIn()) return false
  let invitation: TeamInvitation
  try {
    invitation = await underWait(() => teamService.getInvitation(key))
  } catch (failure) {
    // A key that is spent stays so; without a connection the next visit of the home screen asks again.
    if ((failure as Answer).status === 400) authPersistence.setValue('JoinTeam', null)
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
