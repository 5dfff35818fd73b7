import { optionalNumber, record, text } from '../../model/record'
import type { Frame } from '../core/frame'
import { resource } from '../core/resource'

const noteRecord = record({
  clientId: optionalNumber, projectId: optionalNumber, msg: text(8192), uploadGroup: optionalNumber, createdOn: text(32),
})

/** Stores comments on documents, and the private notes of a business about its clients. */
export const noteStore = (frame: Frame) => resource(frame, 'comment', { record: noteRecord, columns: ['clientId', 'projectId'] })

declare module '../core/house' {
  interface House { notes: ReturnType<typeof noteStore> }
}
