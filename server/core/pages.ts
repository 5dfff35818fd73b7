import { createHash } from 'node:crypto'
import { readdirSync, readFileSync } from 'node:fs'
import { extname, join, relative, sep } from 'node:path'
import { promisify } from 'node:util'
import { brotliCompress, gzip } from 'node:zlib'
import type { FastifyInstance } from 'fastify'
import { preferred, say } from './texts'

const types: Record<string, string> = {
  '.css': 'text/css', '.html': 'text/html', '.ico': 'image/x-icon', '.jpg': 'image/jpeg', '.js': 'text/javascript',
  '.json': 'application/json', '.png': 'image/png', '.svg': 'image/svg+xml', '.webmanifest': 'application/manifest+json',
  '.webp': 'image/webp', '.woff2': 'font/woff2',
}

interface File { content: Buffer, type: string, tag: string, gzip?: Promise<Buffer>, br?: Buffer }

/** Serves the built application, and its page for every address that is no file. Only what was there at the start is served. */
export function pages(app: FastifyInstance, folder: string) {
  const files = new Map(readdirSync(folder, { recursive: true, withFileTypes: true }).filter((entry) => entry.isFile()).map((entry) => {
    const path = join(entry.parentPath, entry.name)
    return [`/${relative(folder, path).split(sep).join('/')}`, read(path)]
  }))

  app.setNotFoundHandler(async ({ method, url, headers }, reply) => {
    const path = url.split('?')[0]
    const isPage = (method === 'GET' || method === 'HEAD') && !/^\/(vostrand|assets|translations)\//.test(path)
    const file = files.get(path) ?? (isPage ? files.get('/index.html') : undefined)
    if (!file) return reply.code(404).send({ errorMsg: say(preferred(headers['accept-language']), 'notFound') })
    reply.headers({
      'Content-Type': file.type,
      'ETag': file.tag,
      // What the build has named by its content stays, without a connection too; everything else is asked for again.
      'Cache-Control': /^\/assets\/([^/]+\.(js|css)|icons-.{8}\.svg)$/.test(path) ? 'public, max-age=31536000, immutable' : 'no-cache',
      'Vary': 'Accept-Encoding',
      'X-Content-Type-Options': 'nosniff',
    })
    if (headers['if-none-match'] === file.tag) return reply.code(304).send()
    const { content, encoding } = await pack(file, String(headers['accept-encoding']))
    if (encoding) reply.header('Content-Encoding', encoding)
    return reply.send(content)
  })
}

function read(path: string): File {
  const content = readFileSync(path)
  const type = types[extname(path)] ?? 'application/octet-stream'
  return {
    content,
    type: /text|json|svg/.test(type) ? `${type}; charset=utf-8` : type,
    tag: `"${createHash('sha1').update(content).digest('base64url')}"`,
  }
}

const [zip, squeeze] = [promisify(gzip), promisify(brotliCompress)]

/** Texts are packed once: quickly for the first who asks, and as small as can be for all who come later. */
async function pack(file: File, accepted: string) {
  if (!file.type.includes('charset')) return { content: file.content }
  if (!file.gzip) {
    file.gzip = zip(file.content) as Promise<Buffer>
    squeeze(file.content).then((content) => { file.br = content })
  }
  if (file.br && /\bbr\b/.test(accepted)) return { content: file.br, encoding: 'br' }
  if (/\bgzip\b/.test(accepted)) return { content: await file.gzip, encoding: 'gzip' }
  return { content: file.content }
}
