import type { Client } from '../../model/client'
import { askDialog } from '../core/dialogs/dialogs'
import { res } from '../core/texts/texts'
import ClientContacts from './ClientContacts.vue'
import type { MembersOptions } from './clientMembers'
import ClientProperties from './ClientProperties.vue'

/** Lets the user choose a property of a client. An empty record for "Clear Selection", and when the chosen one was deleted. */
export const selectProperty = ({ readOnly = true, ...options }: MembersOptions & { property?: Client }) =>
  askDialog<Client>(ClientProperties, { title: res('CLIENT.PROPS'), props: { ...options, readOnly, selects: true }, scrollOff: true })

/** The properties of a client, to add, change and delete them. */
export const showProperties = (options: MembersOptions) =>
  askDialog<void>(ClientProperties, { title: res('CLIENT.PROPS'), props: options, scrollOff: true })

/** The same for the contacts. With check boxes it answers those that the user ticked. */
export const showContacts = (options: MembersOptions & { showCheckbox?: boolean }) =>
  askDialog<Client[]>(ClientContacts, { title: res('CLIENT.CONTACTS'), props: options, scrollOff: true })
