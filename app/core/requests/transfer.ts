/**
 * Sends one request and answers only once the whole body is in memory. Files go through
 * XMLHttpRequest, everything else through fetch. Both hang on one AbortController, which the
 * caller's signal or a timer aborts; upload progress and arriving chunks restart that timer.
 */
interface Message {
  method: string
  headers: Record<string, string>
  body: BodyInit
  keepalive: boolean
  signal?: AbortSignal
  progress?: (part: number) => void
}

/** Does what fetch does, but answers when all has arrived, and fails when nothing has come or gone for so many seconds. */
export async function transfer(address: string, { signal, ...message }: Message, patience: number) {
  const line = new AbortController()
  const cut = () => line.abort()
  let timer = setTimeout(cut, patience * 1000)
  function onMove() {
    clearTimeout(timer)
    timer = setTimeout(cut, patience * 1000)
  }
  signal?.addEventListener('abort', cut)
  // A signal that was aborted earlier fires no event any more, so its state is checked too.
  if (signal?.aborted) cut()
  try {
    const isFile = [FormData, Blob].some((kind) => message.body instanceof kind)
    const response = await (isFile ? upload : fetch)(address, { ...message, signal: line.signal }, onMove)
    const body = response.body?.pipeThrough(new TransformStream({
      transform(chunk, arrived) {
        onMove()
        arrived.enqueue(chunk)
      },
    }))
    // Reading everything here keeps the timer at work until the last chunk; the finally block ends
    // it.
    return new Response(body && await new Response(body).blob(), response)
  } finally {
    clearTimeout(timer)
    signal?.removeEventListener('abort', cut)
  }
}

/** fetch does not tell whether a file is still on its way. */
const upload = (address: string, message: Message, onMove: () => void) => new Promise<Response>((done, fail) => {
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
    // With status 204 the constructor refuses any body, even an empty blob. The limit 2 drops the
    // empty rest after the match: 'etag: x' gives 'etag' and 'x'.
    done(new Response(status === 204 ? null : response, { status, statusText, headers: lines.map((line) => line.split(/: ?(.*)/s, 2) as [string, string]) }))
  }
  request.onerror = request.onabort = fail
  signal!.addEventListener('abort', () => request.abort())
  if (signal!.aborted) fail()
  else request.send(body as XMLHttpRequestBodyInit)
})
