import * as v from 'valibot'
import { text } from '../../model/record'
import { check } from './refusal'

const written = v.object({ comment: text(8192), seenComment: text(8192), sentComment: text(8192) })
type Comment = v.InferOutput<typeof written>['comment']

/** Joins two texts and leaves out lines that the first one already contains. */
export const joined = (stored: Comment, added: Comment) =>
  [stored, ...(added ?? '').split('\n').filter((line) => !stored?.includes(line))].filter(Boolean).join('\n')

/**
 * Keeps both texts when two users change the same comment at the same time. `seenComment` in the request is the text that the sender had
 * read: if the stored text is another one, the new text is added to it. `sentComment` is the sender's last text if its response was lost.
 */
export function joinedComment(body: unknown, stored: { comment?: Comment } = {}) {
  const { comment, seenComment, sentComment } = check(written, body)
  const isRead = typeof seenComment !== 'string' || [seenComment, sentComment].includes(stored.comment ?? '')
  return { ...body as object, seenComment: undefined, sentComment: undefined, ...!isRead && { comment: joined(stored.comment, comment) } }
}
