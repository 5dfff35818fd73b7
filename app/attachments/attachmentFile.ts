import type { Attachment } from '../../model/attachment'
import { authPersistence } from '../core/device/authPersistence'
import { nativeBridge } from '../core/device/nativeBridge'
import { serverUrls } from '../core/http/serverUrls'

/** Returns the address of a film or file for the browser to load by itself, without http.ts. `projectId` is the id of its record. */
export function fileAddress({ imageId, ext }: Attachment, projectId?: Attachment['projectId']) {
  const query = new URLSearchParams({ userId: String(authPersistence.getUserId() ?? ''), ...projectId ? { projectId: String(projectId) } : {} })
  return `/vostrand/api/uploads/${imageId}${ext || '.jpg'}?${query}`
}

/** Opens an attachment in a new tab or in the phone's own viewer. Types that can't be shown are downloaded. */
export function openAttachment(attachment: Attachment, projectId?: Attachment['projectId']) {
  const address = fileAddress(attachment, projectId)
  if (nativeBridge.isApp()) nativeBridge.open(serverUrls.domainName() + address)
  else window.open(address, '_blank')
}
