import { optionalNumber, record, text } from '../../model/record'
import type { ServerCore } from '../core/server'
import { resource } from '../core/resource'

const noteRecord = record({
  clientId: optionalNumber, projectId: optionalNumber, msg: text(8192), uploadGroup: optionalNumber, createdOn: text(32),
})

/** Stores comments on documents, and the private notes of a business about its clients. */
export const noteStore = (core: ServerCore) => resource(core, 'comment', { record: noteRecord, columns: ['clientId', 'projectId'] })

declare module '../core/server' {
  interface Server { notes: ReturnType<typeof noteStore> }
}
