const gestures = ['pointerdown', 'touchstart', 'mousedown', 'click', 'wheel']

/**
 * Calls `close` at the first tap outside of the element `inside` (a selector). The rest of the page doesn't get that tap.
 * Returns the function that removes the listeners.
 */
export function onOutsideTap(inside: string, close: () => void) {
  const swallow = (event: Event) => {
    if (event.target instanceof Element && event.target.closest(inside)) return
    event.preventDefault()
    event.stopPropagation()
    // Not after pointerdown or mousedown: the listeners must still catch the click that follows.
    if (!event.type.endsWith('down')) close()
  }
  for (const gesture of gestures) document.addEventListener(gesture, swallow, { capture: true, passive: false })
  return () => {
    for (const gesture of gestures) document.removeEventListener(gesture, swallow, { capture: true })
  }
}
