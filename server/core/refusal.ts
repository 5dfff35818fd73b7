import * as v from 'valibot'
import type { TextKey } from './texts'

/** Ends a request with a status and, in the caller's language, a text for the person who waits. */
export class Refusal extends Error {
  constructor(readonly status: number, readonly key: TextKey, readonly value?: string, readonly more?: object) {
    super(key)
  }
}

export const forbidden = () => new Refusal(403, 'forbidden', undefined, { code: 'user_access_forbidden' })
export const notFound = () => new Refusal(404, 'notFound')

/** Stored fields with a change laid over them. Fields that no schema names are kept, too, so somebody has to end their growth. */
export function merged(stored: string | null, change: object) {
  const text = JSON.stringify({ ...JSON.parse(stored ?? '{}'), ...change })
  if (text.length > 65_536) throw new Refusal(413, 'tooLarge')
  return text
}

/** What came in, as the schema reads it, or a refusal that names the wrong field. */
export function check<Schema extends v.GenericSchema>(schema: Schema, input: unknown): v.InferOutput<Schema> {
  // The answer names one fault; to note a million of them would keep everybody waiting.
  const result = v.safeParse(schema, input ?? {}, { abortEarly: true })
  // A list would pass for a record whose fields are named 0, 1, 2.
  const isList = Array.isArray(input) && schema.type !== 'array'
  if (result.success && !isList) return result.output
  throw new Refusal(400, 'invalid', (result.issues && v.getDotPath(result.issues[0])) ?? '')
}
