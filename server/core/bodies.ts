import multipart from '@fastify/multipart'
import type { FastifyInstance } from 'fastify'

/** Reads request bodies: forms, files and JSON. JSON becomes a function, which parses it when it is the sender's turn. */
export function bodies(app: FastifyInstance) {
  app.register(multipart, { limits: { fileSize: 500_000_000, files: 100 } })
  app.addContentTypeParser<string>('application/x-www-form-urlencoded', { parseAs: 'string' },
    (_request, text, done) => done(null, Object.fromEntries(new URLSearchParams(text))))

  const parse = app.getDefaultJsonParser('error', 'error')
  app.addContentTypeParser<Buffer>('application/json', { parseAs: 'buffer' }, (request, bytes, done) => done(null, () => {
    const text = bytes.toString()
    // Some clients send an empty body with the content type of JSON.
    if (!text) return undefined
    if (isTangled(text)) throw Object.assign(new Error('Nested too deeply, or in too many pieces'), { statusCode: 400 })
    let body: unknown
    parse(request, text, (failure, parsed) => {
      if (failure) throw failure
      body = parsed
    })
    return body
  }))
}

const maxParts = 200_000

/**
 * Returns whether JSON is nested more deeply, or has more objects and lists, than any record, even a large drawing. Parsing and checking it
 * would block all other requests, and SQLite could save deeply nested JSON but never read it again.
 */
function isTangled(json: string) {
  let [level, parts] = [0, 0]
  let quoted = false
  for (let i = 0; i < json.length; i++) {
    const sign = json[i]
    if (sign === '\\') i++
    else if (sign === '"') quoted = !quoted
    else if (quoted) continue
    else if (sign === '[' || sign === '{') {
      level++
      parts++
    } else if (sign === ']' || sign === '}') level--
    if (level > 100 || parts > maxParts) return true
  }
  return false
}
