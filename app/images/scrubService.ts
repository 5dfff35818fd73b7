import type { Scrub } from '../../model/drawing'
import { http } from '../core/http/http'
import { httpCacheService } from '../core/http/httpCache'

/** The response to saving a drawing: the stored drawing, with the strokes of others. `refId` is the id of its picture. */
export type StoredScrub = Scrub & { id: number }

const forgetDocument = ({ projectId }: Scrub) => httpCacheService.clear(`project/${projectId}`)

export const scrubService = {
  getScrub: (id: number, shareId?: Scrub['projectId'], type?: string | null) => http.get<Scrub>(`scrub/${id}`, { shareId, type }),

  /** Creates a drawing over the picture whose id is both `id` and `refId`. Without `id`, the server creates a blank picture for it. */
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
