import type { AddressInfo } from 'node:net'
import type { FastifyRequest } from 'fastify'
import { HttpError } from './httpError'
import type { Language } from './texts'

/** Returns the address of this server for links in mails. Anybody can forge the Host header, so it only counts if it is localhost. */
export function siteOf(request?: FastifyRequest, address?: string) {
  if (address) return address.replace(/\/$/, '')
  const { host, socket, server } = request!
  if (/^localhost(:\d+)?$/.test(host)) return `http://${host}`
  // A socket has no local address once the client has closed the connection.
  if (!socket.localAddress) return `http://localhost:${(server.addresses() as AddressInfo[])[0]?.port}`
  const local = socket.localAddress.replace(/^::ffff:/, '')
  return `http://${local.includes(':') ? `[${local}]` : local}:${socket.localPort}`
}

/** Checks an address to which a user is redirected: it must belong to this site. Returns it with the protocol of the request. */
export function wayBack(address = '', { host, protocol }: FastifyRequest) {
  const url = URL.canParse(address) && new URL(address)
  if (!url || !/^https?:$/.test(url.protocol) || url.host !== host) throw new HttpError(400, 'invalid', address)
  url.protocol = protocol
  return url
}

/** Like wayBack(), but also accepts addresses that open the phone app: com.bildora:... */
export const returnAddress = (address: string | undefined, request: FastifyRequest) =>
  (address?.startsWith('com.bildora:') ? address : wayBack(address, request).href)

/** Adds the language to the path of a page: /fr/job/7. Spanish has no prefix: /job/7?lang=es */
export const inLanguage = (language: Language, path: string) =>
  (language === 'es' ? `${path}${path.includes('?') ? '&' : '?'}lang=es` : `/${language}${path}`)
