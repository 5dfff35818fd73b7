import { authPersistence } from '../core/device/authPersistence'
import { nativeBridge } from '../core/device/nativeBridge'
import { showError } from '../core/dialogs/errors'
import { handlePermissionsError } from '../core/dialogs/permissionsError'
import { retryUntilDone } from '../core/dialogs/retryUntilDone'
import { underWait, waits, waitStart } from '../core/dialogs/waits'
import { randomKey } from '../core/records/createOnce'
import { holdPage } from '../core/records/leaving'
import { http } from '../core/http/http'
import { serverUrls } from '../core/http/serverUrls'
import { fetchUserId } from '../core/http/userId'
import { language, res } from '../core/texts/texts'
import { isSignedIn } from '../core/user/signedIn'
import { uploadService, type UploadResult } from './uploadService'

/** Where chosen files are uploaded, and what happens afterwards. */
export interface Upload {
  /** Called when files were chosen. Returns an address such as 'upload/project?parentId=7&convert=1', or nothing to cancel the upload. */
  url: () => string | undefined | Promise<string | undefined>
  /** Form fields that are sent with the files. */
  data?: Record<string, string>
  /** Called after each request. Many files need several requests. */
  done: (result: UploadResult) => void
}

/** How many files are sent in one request. After a lost connection, only these have to be sent again. */
const groupSize = 20

/** Uploads the chosen files, one group after another. If a request fails, shows the error, and a retry repeats this request. */
export async function sendFiles(files: readonly File[], upload: Upload) {
  const release = holdPage()
  try {
    for (let sent = 0; sent < files.length; sent += groupSize) {
      const file = files.slice(sent, sent + groupSize)
      const progress = (part: number) => showProgress((sent + part * file.length) / files.length)
      const uploadKey = randomKey()
      const isSent = await retryUntilDone(async () => {
        const url = await upload.url()
        if (!url) return false
        const request = { url, data: { ...upload.data, file }, uploadKey, progress }
        upload.done(await underWait(() => uploadService.getDataUpload(request), { message: res('QV.UPLOADING') }))
        return true
      })
      if (!isSent) return
    }
  } catch {
    // The error has been shown already.
  } finally {
    release()
  }
}

function showProgress(part: number) {
  const percent = new Intl.NumberFormat(language.value!, { style: 'percent' }).format(part)
  if (waits.message.startsWith(res('QV.UPLOADING'))) waits.message = `${res('QV.UPLOADING')} ${percent}`
}

const permissions = 'CAMERA,WRITE_EXTERNAL_STORAGE'
export type PhoneSource = 'takeAPicture' | 'uploadPicture' | 'uploadFile'

/** Lets the native part of the phone app take or choose a picture or file, and upload it. */
export function sendFromPhone(source: PhoneSource, upload: Upload) {
  const retry = () => sendFromPhone(source, upload)
  nativeBridge.checkPermissions(permissions, async (isGranted) => {
    if (!isGranted) return handlePermissionsError({ permissions })
    try {
      const url = await upload.url()
      if (!url) return
      await underWait(identify)
      // The phone app may never call back, so the user can close this wait.
      const stop = waitStart({ message: res('QV.UPLOADING'), canClose: true })
      nativeBridge[source](serverUrls.apiUrlWithDomain() + url, ({ code, data }) => {
        stop()
        if (code === 200) upload.done(data as UploadResult)
        // 404 means that the user chose nothing.
        else if (code !== 404) showError({ status: code, data }, { retry })
      })
    } catch (failure) {
      showError(failure, { retry })
    }
  })
}

/** Makes sure that the stored identity is valid: the native part uploads with it, but can't renew it. */
async function identify() {
  if (isSignedIn()) return http.get('user')
  await fetchUserId()
  authPersistence.setGuestModifiedData(1)
}
