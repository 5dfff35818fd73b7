import { pageState } from '../core/pageState'
import { serverUrls } from '../core/http/serverUrls'

export interface PictureAddress {
  imageId?: number | null
  /** The share id of the record, or its id if it has none. */
  projectId?: number | string | null
  /** The largest size, such as 512x512. Without it, the picture has its full size. */
  size?: string
}

/** The rotation of each picture, in degrees. It is part of the address, because browsers show a known address from their cache. */
export const rotations = pageState(() => ({}) as Record<number, number | undefined>)

/** Returns the address of a picture for the browser, which caches it and asks whether it has changed. */
export function pictureAddress({ imageId, projectId, size }: PictureAddress) {
  if (!imageId) return undefined
  const version = (rotations[imageId] ?? 0) / 90 + 1
  const query = new URLSearchParams({ ...version > 1 && { version: String(version) }, ...projectId && { projectId: String(projectId) } })
  return `/${serverUrls.baseUrl()}api/uploads/${imageId}${size ? `-${size}` : ''}.jpg${query.size ? `?${query}` : ''}`
}
