/**
 * Follows a pressed pointer until its release, also outside of the element. Once `move` returns true, the press is a drag:
 * the element captures the pointer, and the release doesn't count as a click.
 */
export function followPointer(element: HTMLElement, move: (event: PointerEvent) => boolean, release: (event: PointerEvent) => void) {
  const listening = new AbortController()
  const { signal } = listening
  let isDragging = false
  const follow = (event: PointerEvent) => {
    if (!move(event) || isDragging) return
    isDragging = true
    element.setPointerCapture(event.pointerId)
  }
  const end = (event: PointerEvent) => {
    listening.abort()
    release(event)
    if (isDragging) dropClick()
  }
  window.addEventListener('pointermove', follow, { signal })
  window.addEventListener('pointerup', end, { signal })
  window.addEventListener('pointercancel', end, { signal })
}

/** Stops the click that Safari sends at the end of a drag to the element where it began. */
function dropClick() {
  const listening = new AbortController()
  window.addEventListener('click', (event) => event.stopPropagation(), { capture: true, signal: listening.signal })
  setTimeout(() => listening.abort())
}
