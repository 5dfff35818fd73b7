import { confirm } from '../core/dialogs/messages'
import { navigateTo } from '../core/navigation/navigation'
import { res } from '../core/texts/texts'
import { authService } from './authService'

/** Asks for confirmation, then signs out and opens the home screen. */
export async function confirmLogOut() {
  if (!await confirm({ caption: res('QV.CONFIRM'), msg: res('QV.CONFIRMLOGOUT'), yesText: 'MENU.LOGOUT', noText: 'QV.CANCEL' })) return
  authService.logOut()
  navigateTo('/home')
}
