/**
 * Scrolls to an element, and again whenever the content above it changes its size, for example because pictures are loaded. Ends when the
 * user touches, scrolls or types.
 */
export function keepInSight(element?: Element | null) {
  if (!element) return
  const size = new ResizeObserver(() => element.scrollIntoView({ block: 'nearest' }))
  for (let part: Element | null = element; part; part = part.parentElement) size.observe(part)
  const hand = new AbortController()
  function end() {
    size.disconnect()
    hand.abort()
  }
  for (const event of ['pointerdown', 'wheel', 'keydown']) addEventListener(event, end, { signal: hand.signal, capture: true, passive: true })
}
