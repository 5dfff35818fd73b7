import * as v from 'valibot'
import type { TextKey } from './texts'

/** Thrown to refuse a request, with an HTTP status and the key of the text that the user sees. */
export class HttpError extends Error {
  constructor(readonly status: number, readonly key: TextKey, readonly value?: string, readonly more?: object) {
    super(key)
  }
}

export const forbidden = () => new HttpError(403, 'forbidden', undefined, { code: 'user_access_forbidden' })
export const notFound = () => new HttpError(404, 'notFound')

/** Merges a change into stored fields. Fields that no schema names are kept, too, so the total size needs a limit. */
export function merged(stored: string | null, change: object) {
  const text = JSON.stringify({ ...JSON.parse(stored ?? '{}'), ...change })
  if (text.length > 65_536) throw new HttpError(413, 'tooLarge')
  return text
}

/** Validates input and returns it as the schema converts it. Throws an HttpError that names the wrong field. */
export function check<Schema extends v.GenericSchema>(schema: Schema, input: unknown): v.InferOutput<Schema> {
  // Stops at the first fault: the response names only one, and collecting a million of them would block other requests.
  const result = v.safeParse(schema, input ?? {}, { abortEarly: true })
  // Without this check, a list would be accepted as an object with the fields 0, 1 and 2.
  const isList = Array.isArray(input) && schema.type !== 'array'
  if (result.success && !isList) return result.output
  throw new HttpError(400, 'invalid', (result.issues && v.getDotPath(result.issues[0])) ?? '')
}
