/**
 * Returns a function that calculates how far to move the header, from the scroll position of the page and the header's height.
 * The header moves out of view when the user scrolls down, and back as soon as they scroll up.
 */
export function headerShift() {
  let last = 0
  let wasUp = false
  let anchor = 0

  return (offset: number, height: number) => {
    const isUp = offset < last
    if (isUp && !wasUp) anchor = Math.max(anchor, offset)
    if (!isUp) anchor = Math.min(anchor, offset + height)
    wasUp = isUp
    last = offset
    return Math.max(0, offset - height + Math.min(anchor - offset, height)) - offset
  }
}
