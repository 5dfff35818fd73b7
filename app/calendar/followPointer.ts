/** Hears of a pointer that was pressed wherever it goes, until it is released: a mouse leaves a strip with its first move. */
export function followPointer(move: (event: PointerEvent) => void, release: (event: PointerEvent) => void) {
  const listening = new AbortController()
  const { signal } = listening
  const end = (event: PointerEvent) => {
    listening.abort()
    release(event)
  }
  window.addEventListener('pointermove', move, { signal })
  window.addEventListener('pointerup', end, { signal })
  window.addEventListener('pointercancel', end, { signal })
}
