import type { DateLike } from './dates/dates'

/** What somebody wrote about a client or a document. */
export interface Comment {
  body: string
  userName?: string | null
  createdOn: DateLike
}
