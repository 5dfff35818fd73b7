import { settings } from '../core/settings'

/** Interface of the external captcha's script, which defines it under the name in `settings.captchaName`. */
interface Widget {
  ready?: (act: () => void) => void
  render: (element: HTMLElement, options: { sitekey: string, callback: (token: string) => void }) => void
}

/** Draws the external captcha into an element. `callback` receives the token once the captcha is solved. */
export async function drawCaptcha(element: HTMLElement, callback: (token: string) => void) {
  const script = document.createElement('script')
  script.src = settings.captchaScript
  await new Promise((loaded, failed) => {
    script.onload = loaded
    script.onerror = () => failed(new Error('The captcha did not load'))
    document.head.append(script)
  })
  const widget = (window as unknown as Record<string, Widget>)[settings.captchaName]
  const draw = () => widget.render(element, { sitekey: settings.captchaSiteKey, callback })
  if (widget.ready) widget.ready(draw)
  else draw()
}
