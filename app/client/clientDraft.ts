import type { Client } from '../../model/client'
import { createOnce } from '../core/records/createOnce'
import { savedRecord } from '../core/records/savedRecord'
import { clientService } from './clientService'

/** State of a client, contact or property in a dialog. `save` creates or updates the record, and returns it as stored. */
export function clientDraft(given: Client) {
  const { take, save, isChanged, record } = savedRecord<Client>({
    update: (sent, modified) => clientService.update(sent.id!, sent, modified),
  })
  const once = createOnce()
  take(given)
  return {
    client: record.value!, take, isChanged,
    async save(query?: object) {
      const { value } = record
      if (!value!.id) take(await once((requestKey) => clientService.create(value!, { ...query, requestKey })))
      // If the response to an earlier create request was lost, the server has an older state: this saves what was changed since.
      await save()
      return value!
    },
  }
}
