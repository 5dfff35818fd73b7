import { pageState } from '../core/pageState'
import { serverUrls } from '../core/http/serverUrls'

export interface PictureAddress {
  imageId?: number | null
  /** The record that owns it: its share id, else its id. */
  projectId?: number | string | null
  /** At most this large, such as 512x512; without it the picture comes whole. */
  size?: string
}

/** How often pictures were turned here. A page shows the same address from its memory, without asking the server again. */
export const turns = pageState(() => ({}) as Record<number, number | undefined>)

/** Where browsers load a picture; they keep it, and ask whether it has changed. */
export function pictureAddress({ imageId, projectId, size }: PictureAddress) {
  if (!imageId) return undefined
  const version = turns[imageId]
  const query = new URLSearchParams({ ...version && { version: String(version) }, ...projectId && { projectId: String(projectId) } })
  return `/${serverUrls.baseUrl()}api/uploads/${imageId}${size ? `-${size}` : ''}.jpg${query.size ? `?${query}` : ''}`
}
