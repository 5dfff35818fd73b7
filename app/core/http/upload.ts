import type { Message } from './transfer'

/** Uploads a file with XMLHttpRequest, because fetch reports no progress. */
export const upload = (address: string, message: Message, onMove: () => void) => new Promise<Response>((done, fail) => {
  const { method, headers, body, signal, progress } = message
  const request = new XMLHttpRequest()
  request.open(method, address)
  for (const [name, value] of Object.entries(headers)) request.setRequestHeader(name, value)
  request.responseType = 'blob'
  request.upload.onprogress = ({ loaded, total }) => {
    onMove()
    progress?.(loaded / total)
  }
  request.onload = () => {
    const { status, statusText, response } = request
    const lines = request.getAllResponseHeaders().trim().split('\r\n')
    done(new Response(status === 204 ? null : response, { status, statusText, headers: lines.map((line) => line.split(/: ?(.*)/s, 2) as [string, string]) }))
  }
  request.onerror = request.onabort = fail
  signal!.addEventListener('abort', () => request.abort())
  if (signal!.aborted) fail()
  else request.send(body as XMLHttpRequestBodyInit)
})
