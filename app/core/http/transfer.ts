export interface Message {
  method: string
  headers: Record<string, string>
  body: BodyInit
  keepalive: boolean
  signal?: AbortSignal
  progress?: (part: number) => void
}

/** What the page's head has asked for before any script was here; it counts once. */
function takeFirstAnswer(address: string) {
  const answer = window.firstAnswers?.[address]
  delete window.firstAnswers?.[address]
  return answer
}

/** Does what fetch does, but answers when all has arrived, and fails when nothing has come or gone for so many seconds. */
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
