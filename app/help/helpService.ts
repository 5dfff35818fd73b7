import type { HelpAnswer, HelpQuestion, QuestionEntry } from '../../model/help'
import { http } from '../core/http/http'
import type { ListQuery, Lists } from '../core/records/pagedList'

export interface Votes { shareId: string, votes: number }

/** Requests for the public forum. */
export const helpService = {
  getQuestions: (query: ListQuery) => http.get<Lists<QuestionEntry>>('questions', query),
  postQuestion: (question: HelpQuestion, query?: object) => http.post('question', question, query),
  postAnswer: (question: string, answer: HelpAnswer, query?: object) => http.post(`answer/${question}`, answer, query),
  /** The result also contains the question itself, with its votes. */
  loadAnswers: (question: string) => http.get<{ answers?: Votes[] }>(`answer/${question}`),
  upVote: (shareId: string) => http.post<{ votes: number }>(`vote/${shareId}`, { vote: 1 }),
  downVote: (shareId: string) => http.post<{ votes: number }>(`vote/${shareId}`, { vote: -1 }),
}
