const gestures = ['pointerdown', 'touchstart', 'mousedown', 'click', 'wheel']

/**
 * Calls `close` at the first tap beside something open, and keeps that tap from everything else in the page.
 * Answers the function that ends this.
 */
export function onOutsideTap(inside: string, close: () => void) {
  const swallow = (event: Event) => {
    if (event.target instanceof Element && event.target.closest(inside)) return
    event.preventDefault()
    event.stopPropagation()
    // After the press of a mouse comes its click, which must not reach anything else either.
    if (!event.type.endsWith('down')) close()
  }
  for (const gesture of gestures) document.addEventListener(gesture, swallow, { capture: true, passive: false })
  return () => {
    for (const gesture of gestures) document.removeEventListener(gesture, swallow, { capture: true })
  }
}
