let pressed: EventTarget | null = null

/** Returns listeners for a key that acts on touch instead of release, so that fast typing loses nothing, and doesn't take the focus. */
export const onPress = (act: () => void) => ({
  pointerdown(event: PointerEvent) {
    if (event.button) return
    pressed = event.currentTarget
    act()
  },
  mousedown: (event: MouseEvent) => event.preventDefault(),
  /** Keyboards and screen readers send only this event. */
  click(event: MouseEvent) {
    if (pressed !== event.currentTarget) act()
    pressed = null
  },
})
