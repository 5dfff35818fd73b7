let pressed: EventTarget | null = null

/** Listeners of a key that acts as soon as it is touched, so that fast thumbs lose nothing, and leaves the focus where it is. */
export const onPress = (act: () => void) => ({
  pointerdown(event: PointerEvent) {
    if (event.button) return
    pressed = event.currentTarget
    act()
  },
  mousedown: (event: MouseEvent) => event.preventDefault(),
  /** Keyboards and screen readers send this alone. */
  click(event: MouseEvent) {
    if (pressed !== event.currentTarget) act()
    pressed = null
  },
})
