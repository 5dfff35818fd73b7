import * as v from 'valibot'
import { text } from '../../model/record'
import { check } from './refusal'

const written = v.object({ comment: text(8192), seenComment: text(8192), sentComment: text(8192) })
type Comment = v.InferOutput<typeof written>['comment']

/** Both texts; no line stands twice. */
export const joined = (stored: Comment, added: Comment) =>
  [stored, ...(added ?? '').split('\n').filter((line) => !stored?.includes(line))].filter(Boolean).join('\n')

/**
 * Of two who write a comment at the same time, the later has not read what the other wrote: `seenComment` beside the record names what
 * they read. Then both texts stay. `sentComment` is what they wrote themselves, where the answer to that got lost.
 */
export function joinedComment(body: unknown, stored: { comment?: Comment } = {}) {
  const { comment, seenComment, sentComment } = check(written, body)
  const isRead = typeof seenComment !== 'string' || [seenComment, sentComment].includes(stored.comment ?? '')
  return { ...body as object, seenComment: undefined, sentComment: undefined, ...!isRead && { comment: joined(stored.comment, comment) } }
}
