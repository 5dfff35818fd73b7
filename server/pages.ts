import { createHash } from 'node:crypto'
import { readdirSync, readFileSync } from 'node:fs'
import { extname, join, relative, sep } from 'node:path'
import { brotliCompressSync, gzipSync } from 'node:zlib'
import type { FastifyInstance } from 'fastify'

const types: Record<string, string> = {
  '.css': 'text/css', '.html': 'text/html', '.ico': 'image/x-icon', '.jpg': 'image/jpeg', '.js': 'text/javascript',
  '.json': 'application/json', '.png': 'image/png', '.svg': 'image/svg+xml', '.webmanifest': 'application/manifest+json', '.woff2': 'font/woff2',
}
const isText = /text|json|svg/

/** Serves the built application, and its page for every address that is no file. */
export function pages(app: FastifyInstance, folder: string) {
  const files = new Map(readdirSync(folder, { recursive: true, withFileTypes: true }).filter((entry) => entry.isFile()).map((entry) => {
    const path = join(entry.parentPath, entry.name)
    return [`/${relative(folder, path).split(sep).join('/')}`, prepare(path)]
  }))

  app.setNotFoundHandler((request, reply) => {
    const path = decodeURI(request.url.split('?')[0])
    const isPage = request.method === 'GET' && !/^\/(vostrand|assets|translations)\//.test(path)
    const file = files.get(path) ?? (isPage ? files.get('/index.html') : undefined)
    if (!file) return reply.code(404).send({ errorMsg: 'Not found' })
    const accepted = String(request.headers['accept-encoding'])
    const packed = file.packed && (accepted.includes('br') ? 'br' : accepted.includes('gzip') ? 'gzip' : undefined)
    reply.headers({
      'Content-Type': file.type,
      'ETag': file.tag,
      // The name of a built script changes with its content; everything else is asked for again.
      'Cache-Control': /^\/assets\/.+-[\w-]{8}\.(js|css)$/.test(path) ? 'public, max-age=31536000, immutable' : 'no-cache',
      'Vary': 'Accept-Encoding',
    })
    if (request.headers['if-none-match'] === file.tag) return reply.code(304).send()
    if (packed) reply.header('Content-Encoding', packed)
    return reply.send(packed ? file.packed![packed] : file.content)
  })
}

function prepare(path: string) {
  const content = readFileSync(path)
  const type = types[extname(path)] ?? 'application/octet-stream'
  let packed: { br: Buffer, gzip: Buffer } | undefined
  return {
    content,
    type: isText.test(type) ? `${type}; charset=utf-8` : type,
    tag: `"${createHash('sha1').update(content).digest('base64url')}"`,
    get packed() {
      if (isText.test(type)) packed ??= { br: brotliCompressSync(content), gzip: gzipSync(content) }
      return packed
    },
  }
}
