import { getCurrentScope, onScopeDispose } from 'vue'
import { pageState } from '../pageState'
import { backArrow, beforeLeave, screen } from './router'
import type { TextKey } from '../texts/texts'

/** What a screen tells the frame around it. */
interface ScreenFrame {
  title?: TextKey
  /** A longer title, such as the name of the record. If `title` is set too, it is shown small above this one. */
  titleLong?: () => string
  /** Called by the back arrow, which is shown if this is set: beside the title, on phones in place of the menu button. */
  back?: () => void
  /** When this value changes, the next step back calls `back` before it closes anything that was opened earlier. */
  backUniqueId?: unknown
  /** Called when the back arrow is pressed, and when it is released. */
  preBack?: () => void
  postBack?: () => void
  /** Called before the screen is left. The user stays there unless it returns true. */
  beforeLeave?: () => boolean | Promise<boolean>
}

const state = pageState(() => ({ frame: {} as ScreenFrame }))

/** Returns what the running screen has set with useScreen. */
export const screenFrame = () => state.frame

/** Returns a function that tells whether the calling screen is still shown. During a request, the user may have left it. */
export function stillHere() {
  const scope = getCurrentScope()
  return () => scope?.active !== false
}

/** Returns a function that tells whether a screen or dialog that takes time to load may still open: not if the user has gone back since. */
export function stillWanted() {
  const { key } = screen
  return () => screen.key === key || !screen.cameBack
}

/**
 * Sets title, back arrow and the check before leaving for a screen. Called once, in its controller.
 * Returns the function of the back arrow, for example for a "Save" button that leaves the screen too.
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
