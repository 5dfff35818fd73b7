import { http } from './http'
import { nativeBridge } from '../device/nativeBridge'

interface FileQuery {
  /** Saves the file. Otherwise the file is opened for reading. */
  sendNotification?: boolean
  [name: string]: unknown
}

/** Timeout in seconds. The server needs time to create long documents. */
const patience = 300

/** Downloads a file that the server creates, and saves or opens it. Import this module only when it is needed, by import(). */
export async function downloadFile(url: string, query: FileQuery = {}) {
  const { data, header } = await http.send<Blob>({ url, query, bytes: true, patience })
  await handOver(data, header('x-filename') ?? 'download.bin', !!query.sendNotification)
}

/** Saves a file or, without `save`, opens it for reading. */
export async function handOver(data: Blob, fileName: string, save: boolean) {
  if (nativeBridge.isApp()) {
    console.log('Calling native function downloadBlob...')
    nativeBridge.downloadBlob(fileName, await toBase64(data), save)
    return
  }
  const file = new Blob([data], { type: save ? 'application/octet-stream' : 'application/pdf' })
  const address = URL.createObjectURL(file)
  // If the browser blocks the new window, the file is saved instead.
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
