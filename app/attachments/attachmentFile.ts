import type { Attachment } from '../../model/attachment'
import { authPersistence } from '../core/device/authPersistence'
import { nativeBridge } from '../core/device/nativeBridge'
import { serverUrls } from '../core/http/serverUrls'

/** Where a film or file is loaded from, outside the requests of the application. `projectId` names the record that holds it. */
export function fileAddress({ imageId, ext }: Attachment, projectId?: Attachment['projectId']) {
  const query = new URLSearchParams({ userId: String(authPersistence.getUserId() ?? ''), ...projectId ? { projectId: String(projectId) } : {} })
  return `/vostrand/api/uploads/${imageId}${ext || '.jpg'}?${query}`
}

/** Opens or saves an attachment, as the browser or phone does with its kind. */
export function openAttachment(attachment: Attachment, projectId?: Attachment['projectId']) {
  const address = fileAddress(attachment, projectId)
  if (nativeBridge.isApp()) nativeBridge.open(serverUrls.domainName() + address)
  else window.open(address, '_blank')
}
