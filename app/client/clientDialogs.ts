import type { Client } from '../../model/client'
import { askDialog } from '../core/dialogs/dialogs'
import { res } from '../core/texts/texts'
import ClientContacts from './ClientContacts.vue'
import type { MembersOptions } from './clientMembers'
import ClientProperties from './ClientProperties.vue'

/** Lets the user choose a property of a client. Returns an empty record for "Clear Selection", or if the chosen one was deleted. */
export const selectProperty = ({ readOnly = true, ...options }: MembersOptions & { property?: Client }) =>
  askDialog<Client>(ClientProperties, { title: res('CLIENT.PROPS'), props: { ...options, readOnly, selects: true }, scrollOff: true })

/** Shows the properties of a client, to add, change and delete them. */
export const showProperties = (options: MembersOptions) =>
  askDialog<void>(ClientProperties, { title: res('CLIENT.PROPS'), props: options, scrollOff: true })

/** Shows the contacts of a client, to add, change and delete them. With `showCheckbox`, returns those that the user has ticked. */
export const showContacts = (options: MembersOptions & { showCheckbox?: boolean }) =>
  askDialog<Client[]>(ClientContacts, { title: res('CLIENT.CONTACTS'), props: options, scrollOff: true })
