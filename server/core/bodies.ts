import multipart from '@fastify/multipart'
import type { FastifyInstance } from 'fastify'

/** Reads what clients send: forms, JSON and files. */
export function bodies(app: FastifyInstance) {
  app.register(multipart, { limits: { fileSize: 500_000_000, files: 100 } })
  app.addContentTypeParser<string>('application/x-www-form-urlencoded', { parseAs: 'string' },
    (_request, text, done) => done(null, Object.fromEntries(new URLSearchParams(text))))

  const parse = app.getDefaultJsonParser('error', 'error')
  app.addContentTypeParser<string>('application/json', { parseAs: 'string' }, (request, text, done) => {
    // Some clients announce JSON and then have nothing to say.
    if (!text) done(null)
    else if (isDeep(text)) done(Object.assign(new Error('Nested too deeply'), { statusCode: 400 }))
    else parse(request, text, done)
  })
}

/** No record is nested like this. To parse it would keep everybody waiting, and the database could write it but never read it again. */
function isDeep(json: string) {
  let level = 0
  let quoted = false
  for (let i = 0; i < json.length; i++) {
    const sign = json[i]
    if (sign === '\\') i++
    else if (sign === '"') quoted = !quoted
    else if (quoted) continue
    else if (sign === '[' || sign === '{') level++
    else if (sign === ']' || sign === '}') level--
    if (level > 100) return true
  }
  return false
}
