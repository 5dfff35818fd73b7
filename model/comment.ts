import type { DateLike } from './dates/dates'

/** A comment on a client or a document. */
export interface Comment {
  body: string
  userName?: string | null
  createdOn: DateLike
}
