/**
 * Hears of a pointer that was pressed wherever it goes, until it is released: a mouse leaves a strip with its first move. As soon as `move`
 * answers that it drags, it belongs to the element and presses nothing.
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

/** Safari ends a drag with a click on what it began on. */
function dropClick() {
  const listening = new AbortController()
  window.addEventListener('click', (event) => event.stopPropagation(), { capture: true, signal: listening.signal })
  setTimeout(() => listening.abort())
}
