export interface Message {
  method: string
  headers: Record<string, string>
  body: BodyInit
  keepalive: boolean
  signal?: AbortSignal
  progress?: (part: number) => void
}

/** Returns the response to a request that index.html has already sent, if there is one. Each can be used only once. */
function takeFirstAnswer(address: string) {
  const answer = window.firstAnswers?.[address]
  delete window.firstAnswers?.[address]
  return answer
}

/** Like fetch, but resolves when the whole body is loaded, and fails after `patience` seconds without any data sent or received. */
export async function transfer(address: string, { signal, ...message }: Message, patience: number) {
  const connection = new AbortController()
  const cut = () => connection.abort()
  let timer = setTimeout(cut, patience * 1000)
  function onMove() {
    clearTimeout(timer)
    timer = setTimeout(cut, patience * 1000)
  }
  signal?.addEventListener('abort', cut)
  if (signal?.aborted) cut()
  try {
    const isFile = [FormData, Blob].some((kind) => message.body instanceof kind)
    const send = isFile ? (await import('./upload')).upload : fetch
    const response = await (takeFirstAnswer(address) ?? send(address, { ...message, signal: connection.signal }, onMove))
    const body = response.body?.pipeThrough(new TransformStream({
      transform(chunk, arrived) {
        onMove()
        arrived.enqueue(chunk)
      },
    }))
    return new Response(body && await new Response(body).blob(), response)
  } finally {
    clearTimeout(timer)
    signal?.removeEventListener('abort', cut)
  }
}
