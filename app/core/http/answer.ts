/** One request of the application to its server. `query` leaves out what is null or absent. */
export interface Request {
  url: string
  method?: 'GET' | 'POST' | 'PUT' | 'DELETE'
  query?: object
  /** Sent as JSON; forms and files as they are. */
  body?: unknown
  headers?: Record<string, string>
  /** Answer a file, as a Blob. */
  bytes?: boolean
  signal?: AbortSignal
  /** Goes out although the page is closing. Small writes do so by themselves. */
  keepalive?: boolean
  /** After so many seconds in which nothing came or went the connection counts as lost; 60. */
  patience?: number
  /** Hears how much of a file has left, from 0 to 1. */
  progress?: (part: number) => void
}

/** What came back. A failure is rejected with one too: status -1 when no answer came. */
export interface Answer<T = any> { // eslint-disable-line @typescript-eslint/no-explicit-any
  status: number
  statusText: string
  data: T
  header: (name: string) => string | null
  /** What was asked, without what would identify the user: answers get reported and stored. */
  config: Pick<Request, 'url' | 'method' | 'query'>
}

export const isUnreached = (failure: unknown) => (failure as Partial<Answer> | undefined)?.status === -1
/** The server isn't reached or has a fault of its own: it has said nothing about what was asked for. */
export const isUnanswered = (failure: unknown) => isUnreached(failure) || ((failure as Partial<Answer> | undefined)?.status ?? 0) >= 500

/** The status that somebody else has given to a record since this page read it; undefined for any other failure. */
export function statusMeanwhile(failure: unknown): number | undefined {
  const { code, status } = (failure as Partial<Answer> | undefined)?.data ?? {}
  return code === 'status_changed' ? status ?? 0 : undefined
}
