import { getCurrentScope, onScopeDispose } from 'vue'
import { pageState } from '../pageState'
import { backArrow, beforeLeave } from './router'
import type { TextKey } from '../texts/texts'

/** What a screen says about the frame around it. */
interface ScreenFrame {
  title?: TextKey
  /** The title of a screen that names its record; beside `title`, which then says what it is. */
  titleLong?: () => string
  /** Shows a back arrow: beside the title on a desk, in place of the menu button on a phone. */
  back?: () => void
  /** When it changes, `back` comes before all that was opened since. */
  backUniqueId?: unknown
  /** The arrow is pressed, and released. */
  preBack?: () => void
  postBack?: () => void
  /** Asked before the screen is left; anything but true keeps it. */
  beforeLeave?: () => boolean | Promise<boolean>
}

const state = pageState(() => ({ frame: {} as ScreenFrame }))

/** What the running screen said. */
export const screenFrame = () => state.frame

/** Tells later whether the screen that runs now is still there: its user may have gone back before an answer came. */
export function stillHere() {
  const scope = getCurrentScope()
  return () => scope?.active !== false
}

/**
 * Says title, back and leaving of a screen, once, in its controller. Ends with the screen.
 * Answers the way back, for a button "Save" that leads there too.
 */
export function useScreen(frame: ScreenFrame) {
  const isHere = stillHere()
  const back = () => {
    if (!isHere()) return
    backArrow.isPressed = true
    frame.back?.()
  }
  state.frame = { ...frame, back: frame.back && back }
  onScopeDispose(() => { state.frame = {} })
  if (frame.beforeLeave) beforeLeave(frame.beforeLeave)
  return back
}
