import type { AddressInfo } from 'node:net'
import type { FastifyRequest } from 'fastify'
import { Refusal } from './refusal'
import type { Language } from './texts'

/** Where the link of a mail leads. Anybody can write a Host into a request, so it counts only when it leads to this machine. */
export function siteOf(request?: FastifyRequest, address?: string) {
  if (address) return address.replace(/\/$/, '')
  const { host, socket, server } = request!
  if (/^localhost(:\d+)?$/.test(host)) return `http://${host}`
  // Whoever has gone while others had their turn leaves no address behind.
  if (!socket.localAddress) return `http://localhost:${(server.addresses() as AddressInfo[])[0]?.port}`
  const local = socket.localAddress.replace(/^::ffff:/, '')
  return `http://${local.includes(':') ? `[${local}]` : local}:${socket.localPort}`
}

/** Where a person goes back to, by the scheme in use here; nobody is led from here to another site. */
export function wayBack(address = '', { host, protocol }: FastifyRequest) {
  const url = URL.canParse(address) && new URL(address)
  if (!url || !/^https?:$/.test(url.protocol) || url.host !== host) throw new Refusal(400, 'invalid', address)
  url.protocol = protocol
  return url
}

/** The same for a page that may also have been opened from the phone app, which has a scheme of its own. */
export const returnAddress = (address: string | undefined, request: FastifyRequest) =>
  (address?.startsWith('com.bildora:') ? address : wayBack(address, request).href)

/** The path of a page whose texts are in this language. Spanish has no prefix. */
export const inLanguage = (language: Language, path: string) =>
  (language === 'es' ? `${path}${path.includes('?') ? '&' : '?'}lang=es` : `/${language}${path}`)
