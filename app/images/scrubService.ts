import type { Scrub } from '../../model/drawing'
import { http } from '../core/http/http'
import { httpCacheService } from '../core/http/httpCache'

/** What a stored drawing answers: its own `id`, and its picture as `refId`. */
export type StoredScrub = Pick<Scrub, 'refId' | 'type'> & { id: number }

const forgetDocument = ({ projectId }: Scrub) => httpCacheService.clear(`project/${projectId}`)

export const scrubService = {
  getScrub: (id: number, shareId?: Scrub['projectId'], type?: string | null) => http.get<Scrub>(`scrub/${id}`, { shareId, type }),

  /** Over a picture `id` and `refId` are that picture; without them the server makes a white one. */
  createScrub(scrub: Scrub, requestKey?: string) {
    forgetDocument(scrub)
    return http.post<StoredScrub & { uploads?: StoredScrub[] }>('scrub', scrub, { requestKey })
  },

  updateScrub(scrub: Scrub) {
    forgetDocument(scrub)
    return http.put<StoredScrub>(`scrub/${scrub.id}`, scrub)
  },

  getScrubIdFromImageId: (images: { imageId?: unknown, scrubId?: number | null }[] | null | undefined, imageId: number | string) =>
    images?.find((image) => image.imageId === Number(imageId))?.scrubId,
}
