import type { ActiveControl } from '../core/device/activeControl'

declare module '../core/events' {
  interface Events {
    /** Opens the calculator for the field that has the focus, if there is one. */
    'show-calculator': { active?: ActiveControl } | undefined
  }
}
