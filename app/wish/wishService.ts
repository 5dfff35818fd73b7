import { http } from '../core/http/http'

export const wishService = {
  /** Sends a message to the support team. */
  postWish: (wish: { body: string }, requestKey: string) => http.post<void>('wish', wish, { requestKey }),
}
