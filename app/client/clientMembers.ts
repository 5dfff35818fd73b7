import { ref, shallowRef } from 'vue'
import { ClientType, type Client } from '../../model/client'
import { askDialog } from '../core/dialogs/dialogs'
import { showError } from '../core/dialogs/errors'
import { underWait } from '../core/dialogs/waits'
import { getMessageFromRes } from '../core/http/serverErrorText'
import { res } from '../core/texts/texts'
import { clientService } from './clientService'
import MemberForm from './MemberForm.vue'

export interface MembersOptions {
  parentClientId: number | string
  readOnly?: boolean
}

/** Result of the form of a contact or property: the saved or the deleted record. */
export interface MemberAnswer { saved?: Client, deleted?: Client }

/** Loads and edits the contacts or the properties of a client, for the dialog that lists them. */
export function clientMembers(typeId: ClientType, { parentClientId, readOnly }: MembersOptions, props: object = {}) {
  const isContact = typeId === ClientType.Contact
  /** Undefined until they are loaded. */
  const members = shallowRef<Client[]>()
  /** Why they could not be loaded. */
  const failure = ref('')

  async function load() {
    const read = isContact ? clientService.getClientContacts : clientService.getProperties
    failure.value = ''
    try {
      members.value = await underWait(() => read(parentClientId))
    } catch (reason) {
      members.value = undefined
      failure.value = getMessageFromRes(reason)
    }
  }

  /** Opens the form of a contact or property, or of a new one. */
  async function edit(member?: Client): Promise<MemberAnswer> {
    try {
      const client = member ? await underWait(() => clientService.getClient(member.id)) : { typeId, parentClientId: Number(parentClientId) }
      const title = res(isContact ? member ? 'CLIENT.EDITCONTACT' : 'CLIENT.NEWCONTACT' : 'CLIENT.PROPS')
      const answer = await askDialog<MemberAnswer>(MemberForm, { title, props: { ...props, client, readOnly } })
      if (answer) await load()
      return answer ?? {}
    } catch (failure) {
      showError(failure)
      return {}
    }
  }

  return { members, failure, load, edit }
}
