import * as v from 'valibot'
import { text } from '../../model/record'
import { check } from './httpError'

const written = v.object({ comment: text(8192), seenComment: text(8192) })
type Comment = v.InferOutput<typeof written>['comment']

const linesOf = (text: Comment) => (text ? text.split('\n') : [])

/** Returns the lines without those of `known`. Each known line is left out only once: "2 coats" can stand below several rooms. */
function without(lines: string[], known: string[]) {
  const rest = [...known]
  return lines.filter((line) => {
    const place = rest.indexOf(line)
    if (place >= 0) rest.splice(place, 1)
    return place < 0
  })
}

/** Adds the new lines of a text to the stored one. Lines of `seen`, the text that its author began with, aren't new. */
export function joined(stored: Comment, added: Comment, seen?: Comment) {
  const lines = linesOf(stored)
  return [...lines, ...without(linesOf(added), [...lines, ...without(linesOf(seen), lines)])].join('\n')
}

/**
 * Keeps both texts when two users change the same comment at the same time. `seenComment` in the request is the text that the sender had
 * read: if the stored text is another one, the new text is added to it.
 */
export function joinedComment(body: unknown, stored: { comment?: Comment } = {}) {
  const { comment, seenComment } = check(written, body)
  const isRead = typeof seenComment !== 'string' || seenComment === (stored.comment ?? '')
  return { ...body as object, seenComment: undefined, ...!isRead && { comment: joined(stored.comment, comment, seenComment) } }
}
