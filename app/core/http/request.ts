import { version } from '../../../model/version'
import type { ApiResponse, Request } from './response'
import { authPersistence } from '../device/authPersistence'
import { timeZone } from '../device/timeZone'
import { pageBusiness } from './pageBusiness'
import { serverUrls } from './serverUrls'
import { transfer } from './transfer'
import { language } from '../texts/texts'

/** Returns whether a request is part of the sign-in or the statistics. If it fails, the user isn't asked to sign in. */
export const isAuthPath = (url: string) => url === 'analytic' || url === 'Token' || url.startsWith('Account/')

/** Requests that write something, but not because a guest has entered data. */
const writesWithoutInput = /^(\w+ (calc|focus|geolocation|landing|notificationtoken|product)|PUT (chat|(unsubscribe|schedule)\/.+))$/

/** Returns whether a request saves data that a guest has entered. */
export const isGuestEntry = ({ url, method = 'GET' }: Request) =>
  !authPersistence.getToken() && method !== 'GET' && !isAuthPath(url) && !writesWithoutInput.test(`${method} ${url}`)

/** Sends a request and returns the response. `http` calls this and handles the failures. */
export async function sendRequest<T>(request: Request): Promise<ApiResponse<T>> {
  const { url, method = 'GET', query = {}, bytes, signal, patience = 60, progress } = request
  const config = { url, method, query }
  const content = contentOf(request)
  // With keepalive, a request completes even if the page is closed. All these requests together can have at most 64 KB.
  const keepalive = request.keepalive ?? (method !== 'GET' && typeof content.body === 'string' && content.body.length < 20_000)
  const message = { method, signal, keepalive, progress, ...content }
  const address = addressOf(url, query)
  let answer: ApiResponse
  try {
    const response = await transfer(address, message, patience)
    const { ok, status, statusText, headers } = response
    if (ok && bytes && headers.get('content-type')?.startsWith('text/html')) throw new Error(foreign)
    const data = ok && bytes ? await response.blob() : parse(await response.text(), ok || proxyStatuses.includes(status))
    answer = { status, statusText, data, header: (name) => headers.get(name), config }
    if (ok) return answer
  } catch {
    answer = { status: -1, statusText: signal?.aborted ? 'abort' : '', data: undefined, header: () => null, config }
  }
  throw answer
}

function contentOf({ body, headers }: Request) {
  const asIs = body === undefined || [FormData, URLSearchParams, Blob].some((kind) => body instanceof kind)
  const token = authPersistence.getToken()
  const guest = authPersistence.getGuestAuth()
  const business = pageBusiness()
  return {
    headers: {
      ...token ? { Authorization: `Bearer ${token}`, ...business && { Business: String(business) } } : guest ? { 'Guest-Auth': guest, 'Time-Zone': timeZone() } : {},
      ...asIs ? {} : { 'Content-Type': 'application/json' },
      ...language.value && { 'Accept-Language': language.value },
      'ClientAppVersion': version,
      ...headers,
    },
    body: asIs ? body as BodyInit : JSON.stringify(body),
  }
}

function addressOf(url: string, query: object) {
  const root = url === 'Token' ? serverUrls.baseUrl() : serverUrls.apiUrl()
  const entries = Object.entries(query).filter(([, value]) => value !== null && value !== undefined)
  const search = new URLSearchParams(entries.map(([name, value]) => [name, value instanceof Date ? value.toISOString() : String(value)]))
  return `/${root}${url}${search.size ? `?${search}` : ''}`
}

/** Error for a response that isn't from our server: the sign-in page of a hotel's network, or the error page of a proxy. */
const foreign = 'Not an answer of the server'
/** Status codes that such a network or proxy can send. If the response isn't JSON, it isn't from our server. */
const proxyStatuses = [401, 403, 404, 502, 503, 504, 511]

function parse(text: string, mustBeData: boolean) {
  try {
    return JSON.parse(text)
  } catch {
    if (text && mustBeData) throw new Error(foreign)
    return text || undefined
  }
}
