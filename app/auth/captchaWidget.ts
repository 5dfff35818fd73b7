import { settings } from '../core/settings'

/** What the script of an outside captcha defines, under a name of its own. */
interface Widget {
  ready?: (act: () => void) => void
  render: (element: HTMLElement, options: { sitekey: string, callback: (token: string) => void }) => void
}

/** Draws the outside captcha into an element; it gives a token once it is content. */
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
