import * as v from 'valibot'

/** A record whose named fields are checked and whose other fields are kept. An update may hold any part of it: v.partial(record). */
// @__NO_SIDE_EFFECTS__
export function record<Fields extends v.ObjectEntries>(fields: Fields) {
  return v.looseObject(fields) as unknown as v.ObjectSchema<Fields, undefined>
}

/** A number that may come as digit text. */
export const digits = v.pipe(v.union([v.number(), v.pipe(v.string(), v.decimal())]), v.transform(Number), v.finite())
