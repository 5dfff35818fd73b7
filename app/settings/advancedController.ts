import { ref } from 'vue'
import { authService } from '../auth/authService'
import { allowContacts, askReadContactListPermission, denyContacts, isContactsAllowed_LocalOnly } from '../client/phoneContacts'
import { helpBubbleRegistry } from '../controls/page/helpBubbles'
import { authPersistence } from '../core/device/authPersistence'
import { nativeBridge } from '../core/device/nativeBridge'
import { showError } from '../core/dialogs/errors'
import { alert, confirm } from '../core/dialogs/messages'
import { underWait } from '../core/dialogs/waits'
import { navigateTo } from '../core/navigation/navigation'
import { res } from '../core/texts/texts'
import { stayOnScreen, validateLogin } from '../core/user/signedIn'

/** Controller for the phone's permissions, the deletion of the account, help bubbles and the debug screen. */
export function advancedController() {
  const isAllowed = ref(isContactsAllowed_LocalOnly())

  async function deleteAllData() {
    const msg = `${res('QV.CONFIRMDELETEALL')}<br /><br />${res('SETTINGS.DELETEKEPT')}`
    if (!await confirm({ caption: res('QV.CONFIRM'), msg, yesText: 'MENU.DELETEALL', noText: 'QV.CANCEL', danger: true })) return
    try {
      await underWait(authService.deleteAccount)
      authService.logOut()
      navigateTo('/home')
    } catch (failure) {
      showError(failure)
    }
  }

  return {
    isContactsAllowed: () => isAllowed.value,
    async allowContacts() {
      isAllowed.value = true
      await allowContacts()
      askReadContactListPermission()
    },
    denyContacts() {
      isAllowed.value = false
      denyContacts()
    },
    openOSAppSettings: nativeBridge.openOSAppSettings,
    deleteAll: () => validateLogin(deleteAllData, stayOnScreen()),

    getAdvancedFeatures: () => !!authPersistence.getValue('AdvancedFeatures'),
    enableAdvancedFeatures() {
      authPersistence.setValue('AdvancedFeatures', true)
      alert({ msg: res('SETTINGS.ADVMODEENABLED') })
    },
    showDebugScreen: () => underWait(() => import('./debugScreen')).then(({ showDebugScreen }) => showDebugScreen(), showError),

    helpShow() {
      helpBubbleRegistry.showAll()
      alert({ msg: res('SETTINGS.SHOWALLBB') })
    },
    helpHide() {
      helpBubbleRegistry.hideAll()
      alert({ msg: res('SETTINGS.HIDEALLBB') })
    },
  }
}
