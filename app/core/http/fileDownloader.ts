import { http } from './http'
import { nativeBridge } from '../device/nativeBridge'

interface FileQuery {
  /** Save the file; without it the file opens for reading. */
  sendNotification?: boolean
  [name: string]: unknown
}

/** Long documents take a while to be made. */
const patience = 300

/** Fetches a file that the server makes, and hands it to the user. Import it where it is first needed. */
export async function downloadFile(url: string, query: FileQuery = {}) {
  const { data, header } = await http.send<Blob>({ url, query, bytes: true, patience })
  await handOver(data, header('x-filename') ?? 'download.bin', !!query.sendNotification)
}

/** Saves a file; without `save` it opens for reading. */
export async function handOver(data: Blob, fileName: string, save: boolean) {
  if (nativeBridge.isApp()) {
    console.log('Calling native function downloadBlob...')
    nativeBridge.downloadBlob(fileName, await toBase64(data), save)
    return
  }
  const file = new Blob([data], { type: save ? 'application/octet-stream' : 'application/pdf' })
  const address = URL.createObjectURL(file)
  // A browser may refuse the window: then the file is saved after all.
  if (save || !window.open(address)) saveAs(address, fileName)
  setTimeout(() => URL.revokeObjectURL(address), 60_000)
}

function saveAs(address: string, fileName: string) {
  const link = document.createElement('a')
  link.href = address
  link.download = fileName
  link.click()
}

async function toBase64(data: Blob) {
  const reader = new FileReader()
  reader.readAsDataURL(data)
  await new Promise((done) => { reader.onload = done })
  return String(reader.result).split(',')[1]
}
