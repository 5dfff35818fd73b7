import { h } from 'vue'
import { error } from './errors'
import { nativeBridge } from '../device/nativeBridge'
import { res } from '../texts/texts'

/** Says that the phone has refused a permission. In the phone app, a button opens the settings to change that. */
export function handlePermissionsError({ permissions }: { permissions?: string } = {}) {
  const toSettings = () =>
    h('button', { type: 'button', class: 'bd-btn', onClick: nativeBridge.openOSAppSettings }, res('SETTINGS.OSAPPSETTINGS'))
  error({ msg: res('PERMISSIONS.ERROR'), dynamic: permissions && nativeBridge.isApp() ? toSettings : undefined })
}
