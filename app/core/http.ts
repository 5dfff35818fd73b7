/** One request of the application to its server. `query` leaves out what is null or absent. */
export interface Request {
  url: string
  method?: 'GET' | 'POST' | 'PUT' | 'DELETE'
  query?: object
  body?: unknown
  headers?: Record<string, string>
  /** Answer the raw bytes. */
  bytes?: boolean
}

/** What came back. A failure is rejected with one too: status -1 when no answer came. */
export interface Answer<T = any> { // eslint-disable-line @typescript-eslint/no-explicit-any
  status: number
  statusText: string
  data: T
  header: (name: string) => string | null
  config: Pick<Request, 'url' | 'method' | 'query'>
}

const root = '/vostrand/api/'

async function send<T>(request: Request): Promise<Answer<T>> {
  const { url, method = 'GET', query = {}, body } = request
  const search = new URLSearchParams(Object.entries(query).filter(([, value]) => value !== null && value !== undefined).map(
    ([name, value]) => [name, value instanceof Date ? value.toISOString() : String(value)]))
  const response = await fetch(`${root}${url}${search.size ? `?${search}` : ''}`, {
    method,
    headers: body === undefined ? {} : { 'Content-Type': 'application/json' },
    body: body === undefined ? undefined : JSON.stringify(body),
  })
  const text = await response.text()
  const answer = {
    status: response.status,
    statusText: response.statusText,
    data: text ? JSON.parse(text) : undefined,
    header: (name: string) => response.headers.get(name),
    config: { url, method, query },
  }
  if (!response.ok) throw answer
  return answer
}

const dataOf = async <T>(request: Request) => (await send<T>(request)).data

/** The road of every request: addresses, identity, refresh of the token. The four verbs answer the data alone. */
export const http = {
  send,
  get: <T>(url: string, query?: object) => dataOf<T>({ url, query }),
  post: <T>(url: string, body?: unknown, query?: object) => dataOf<T>({ url, method: 'POST', body, query }),
  put: <T>(url: string, body?: unknown, query?: object) => dataOf<T>({ url, method: 'PUT', body, query }),
  delete: <T>(url: string, body?: unknown, query?: object) => dataOf<T>({ url, method: 'DELETE', body, query }),
}
