import type { Comment } from '../../model/comment'
import { http } from '../core/http/http'

type Id = number | string

/** Requests for the comments on a client or a document. */
export const commentService = {
  getComments: (type: 'client' | 'project', refId: Id) => http.get<Comment[]>(`comment/${type}/${refId}`),
  addComment: (type: 'client' | 'project', refId: Id, body: string, query?: object) =>
    http.post<Comment>(`comment/${type}/${refId}`, { body }, query),
}
