import { h } from 'vue'
import { error } from './messages'
import { nativeBridge } from '../device/nativeBridge'
import { res } from '../texts/texts'

/** Says that the phone refused what was asked, and leads to its settings where that can be changed. */
export function handlePermissionsError({ permissions }: { permissions?: string } = {}) {
  const toSettings = () =>
    h('button', { type: 'button', class: 'bd-btn', onClick: nativeBridge.openOSAppSettings }, res('SETTINGS.OSAPPSETTINGS'))
  error({ msg: res('PERMISSIONS.ERROR'), dynamic: permissions && nativeBridge.isApp() ? toSettings : undefined })
}
