import type { Client } from '../../model/client'
import { createOnce } from '../core/records/createOnce'
import { savedRecord } from '../core/records/savedRecord'
import { clientService } from './clientService'

/** A client, contact or property as a dialog edits it: `save` creates it or changes what was edited, and answers it as it is stored. */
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
      // When the answer of an earlier try was lost, the record was created with what was typed then: the rest is saved now.
      await save()
      return value!
    },
  }
}
