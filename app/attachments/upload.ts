import { authPersistence } from '../core/device/authPersistence'
import { nativeBridge } from '../core/device/nativeBridge'
import { showError } from '../core/dialogs/errors'
import { handlePermissionsError } from '../core/dialogs/permissionsError'
import { underWait, waits, waitStart } from '../core/dialogs/waits'
import { randomKey } from '../core/records/createOnce'
import { holdPage } from '../core/records/leaving'
import { http } from '../core/http/http'
import { serverUrls } from '../core/http/serverUrls'
import { fetchUserId } from '../core/http/userId'
import { language, res } from '../core/texts/texts'
import { isSignedIn } from '../core/user/signedIn'
import { uploadService, type UploadResult } from './uploadService'

/** Where chosen files go, and what happens then. */
export interface Upload {
  /** Asked for when something was chosen, as in 'upload/project?parentId=7&convert=1'. Without an address nothing is sent. */
  url: () => string | undefined | Promise<string | undefined>
  /** Sent beside the files. */
  data?: Record<string, string>
  done: (result: UploadResult) => void
}

/** Sends what was chosen. A failure is shown, and the same files can be sent again. */
export async function sendFiles(files: readonly File[], upload: Upload, uploadKey = randomKey()) {
  if (!files.length) return
  const release = holdPage()
  try {
    const url = await upload.url()
    if (!url) return release()
    const request = { url, data: { ...upload.data, file: files }, uploadKey, progress: showProgress }
    upload.done(await underWait(() => uploadService.getDataUpload(request), { message: res('QV.UPLOADING') }))
    release()
  } catch (failure) {
    showError(failure, { retry: () => sendFiles(files, upload, uploadKey).then(release), giveUp: release })
  }
}

function showProgress(part: number) {
  const percent = new Intl.NumberFormat(language.value!, { style: 'percent' }).format(part)
  if (waits.message.startsWith(res('QV.UPLOADING'))) waits.message = `${res('QV.UPLOADING')} ${percent}`
}

const permissions = 'CAMERA,WRITE_EXTERNAL_STORAGE'
export type PhoneSource = 'takeAPicture' | 'uploadPicture' | 'uploadFile'

/** The phone's native part takes or chooses something and sends it by itself. */
export function sendFromPhone(source: PhoneSource, upload: Upload) {
  const retry = () => sendFromPhone(source, upload)
  nativeBridge.checkPermissions(permissions, async (isGranted) => {
    if (!isGranted) return handlePermissionsError({ permissions })
    try {
      const url = await upload.url()
      if (!url) return
      await underWait(identify)
      // The phone may never answer: then the user puts the wait away.
      const stop = waitStart({ message: res('QV.UPLOADING'), canClose: true })
      nativeBridge[source](serverUrls.apiUrlWithDomain() + url, ({ code, data }) => {
        stop()
        if (code === 200) upload.done(data as UploadResult)
        // 404: nothing was chosen.
        else if (code !== 404) showError({ status: code, data }, { retry })
      })
    } catch (failure) {
      showError(failure, { retry })
    }
  })
}

/** The native part sends with the identity that the page has stored, and can't renew it. */
async function identify() {
  if (isSignedIn()) return http.get('user')
  await fetchUserId()
  authPersistence.setGuestModifiedData(1)
}
