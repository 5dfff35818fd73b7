import { markRaw, type Component } from 'vue'
import { beforeLeave } from './router'
import { shell, type AppBar } from './shell'

export interface ScreenFrame extends AppBar {
  /** Asked before the screen is left; anything but true keeps it. */
  beforeLeave?: () => boolean | Promise<boolean>
  /** A bar of its own in place of title and back arrow. */
  appBarView?: Component
}

let entering: ScreenFrame | undefined

/** Says title, back and leaving of a screen, once, in its controller. Ends with the screen. */
export function useScreen(frame: ScreenFrame) {
  entering = frame
  if (frame.beforeLeave) beforeLeave(frame.beforeLeave)
}

/** The frame takes over what the screen said, once its view stands. */
export function enterScreen() {
  shell.appBar = markRaw(entering ?? {})
  shell.appBarView = entering?.appBarView && markRaw(entering.appBarView)
  entering = undefined
}
