import { http } from '../core/http/http'

export const wishService = {
  /** A message to those who help. */
  postWish: (wish: { body: string }, requestKey: string) => http.post<void>('wish', wish, { requestKey }),
}
