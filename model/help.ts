import * as v from 'valibot'

const written = v.pipe(v.string(), v.trim(), v.nonEmpty())

/** A question in the public forum. */
export const questionRecord = v.object({
  name: v.pipe(written, v.maxLength(255)), description: v.nullish(v.pipe(v.string(), v.maxLength(8192))),
})
export type HelpQuestion = v.InferOutput<typeof questionRecord>

export const answerRecord = v.object({ description: v.pipe(written, v.maxLength(8192)) })
export type HelpAnswer = v.InferOutput<typeof answerRecord>

/** 1 for a like, -1 for a dislike. */
export const voteRecord = v.object({ vote: v.picklist([1, -1]) })

/** A question in the list of the forum. */
export interface QuestionEntry {
  id: number
  shareId: string
  isShared: boolean
  name: string
  owner?: string | null
  createdOn: string
  votes: number
}
