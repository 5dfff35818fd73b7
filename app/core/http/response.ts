/** A request to the server. Query parameters that are null or undefined are left out. */
export interface Request {
  url: string
  method?: 'GET' | 'POST' | 'PUT' | 'DELETE'
  query?: object
  /** Sent as JSON, except for forms and files. */
  body?: unknown
  headers?: Record<string, string>
  /** The response is a file, returned as a Blob. */
  bytes?: boolean
  signal?: AbortSignal
  /** The request completes even if the page is closed. True by default for small writes. */
  keepalive?: boolean
  /** The request fails after this number of seconds without any data sent or received. 60 by default. */
  patience?: number
  /** Called during the upload of a file with the part that has been sent, from 0 to 1. */
  progress?: (part: number) => void
}

/** The response to a request. Failed requests reject with an ApiResponse too; its status is -1 if the server didn't respond. */
export interface ApiResponse<T = any> { // eslint-disable-line @typescript-eslint/no-explicit-any
  status: number
  statusText: string
  data: T
  header: (name: string) => string | null
  /** The request, without the headers that identify the user, because answers are reported and stored. */
  config: Pick<Request, 'url' | 'method' | 'query'>
}

export const isUnreached = (failure: unknown) => (failure as Partial<ApiResponse> | undefined)?.status === -1
/** Returns whether the server wasn't reached or has failed itself (status 500 and above), so that the request may be valid. */
export const isUnanswered = (failure: unknown) =>
  isUnreached(failure) || ((failure as Partial<ApiResponse> | undefined)?.status ?? 0) >= 500

/** If saving failed because somebody else has changed the record's status, returns that status, else undefined. */
export function statusMeanwhile(failure: unknown): number | undefined {
  const { code, status } = (failure as Partial<ApiResponse> | undefined)?.data ?? {}
  return code === 'status_changed' ? status ?? 0 : undefined
}
