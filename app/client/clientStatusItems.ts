import { ClientStatus } from '../../model/client'
import type { MenuItem } from '../controls/buttons/menuItem'
import { findText } from '../core/texts/texts'

/** Returns the menu entries for client statuses, in the given order. */
export const clientStatusItems = (names: (keyof typeof ClientStatus)[], current: () => unknown, pick: (status: ClientStatus) => void) =>
  names.map((name): MenuItem => {
    const status = ClientStatus[name]
    return { label: findText(`CLIENTSTATUS.${status || 'NONE'}`), selected: () => current() === status, callback: () => pick(status) }
  })
