import { settings } from '../settings'

/** Adds Facebook's script to the page. The script calls fbAsyncInit when it is loaded. */
export function loadFacebookSdk() {
  const init = () => (window as unknown as { FB: { init: (options: object) => void } }).FB
    .init({ appId: settings.facebookAppId, version: 'v21.0', status: true, cookie: true, xfbml: true })
  Object.assign(window, { fbAsyncInit: init })
  const root = document.createElement('div')
  root.id = 'fb-root'
  const script = document.createElement('script')
  script.async = true
  script.src = 'https://connect.facebook.net/en_US/sdk.js'
  root.append(script)
  document.body.append(root)
}
