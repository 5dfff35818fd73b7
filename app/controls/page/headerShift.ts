/**
 * Follows the scrolling of a page and answers how far its header stands from its place: it leaves with what one reads on, and
 * comes back at the pace of the first move up.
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
