/** What the script of an outside captcha defines, under a name of its own. */
interface Widget {
  ready?: (act: () => void) => void
  render: (element: HTMLElement, options: { sitekey: string, callback: (token: string) => void }) => void
}

/** Without a site key the page asks by itself. */
export const siteKey: string | undefined = import.meta.env.VITE_CAPTCHA_SITE_KEY

/** Draws the outside captcha into an element; it gives a token once it is content. */
export async function drawCaptcha(element: HTMLElement, callback: (token: string) => void) {
  const script = document.createElement('script')
  script.src = import.meta.env.VITE_CAPTCHA_SCRIPT
  await new Promise((loaded, failed) => {
    script.onload = loaded
    script.onerror = () => failed(new Error('The captcha did not load'))
    document.head.append(script)
  })
  const widget = (window as unknown as Record<string, Widget>)[import.meta.env.VITE_CAPTCHA_NAME]
  const draw = () => widget.render(element, { sitekey: siteKey!, callback })
  if (widget.ready) widget.ready(draw)
  else draw()
}
