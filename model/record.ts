import * as v from 'valibot'

/** A record whose named fields are checked and whose other fields are kept. An update may hold any part of it: v.partial(record). */
export function record<Fields extends v.ObjectEntries>(fields: Fields) {
  return v.looseObject(fields) as unknown as v.ObjectSchema<Fields, undefined>
}

/** A number that may come as digit text. */
export const requiredNumber = v.pipe(v.union([v.number(), v.pipe(v.string(), v.decimal())]), v.transform(Number), v.finite())

// What most fields are, where each may be missing: { name: text(255), paid: flag, total: number }
export function requiredText(length: number) {
  return v.pipe(v.string(), v.maxLength(length))
}
export function text(length: number) {
  return v.nullish(requiredText(length))
}
export const part = <Entry extends v.GenericSchema>(entry: Entry) => v.nullish(entry)
export const word = <const Words extends readonly string[]>(words: Words) => v.picklist(words)
export const optionalNumber = v.nullish(requiredNumber)
const upTo = (most: number) => v.pipe(requiredNumber, v.minValue(-most), v.maxValue(most))
/** No more than can be typed. */
export const requiredAmount = upTo(99_999_999.99)
export const amount = v.nullish(requiredAmount)
export const quantity = v.nullish(upTo(99_999_999.9999))
export const flag = v.nullish(v.boolean())
/** A point in time, kept as text that sorts like time: 2026-03-01T17:30:00.000Z. Years of other than four digits would not. */
export const requiredMoment = v.pipe(
  v.string(), v.check((text) => Date.parse(text) > Date.UTC(1001, 0) && Date.parse(text) < Date.UTC(9999, 0)),
  v.transform((text) => new Date(text).toISOString()))
export const moment = v.nullish(requiredMoment)
export const id = v.nullish(v.union([v.string(), v.number()]))
export function oneOf<Member extends number>(values: Record<string, Member | string>) {
  return v.nullish(v.pipe(requiredNumber, v.custom<Member>((value) => typeof values[String(value)] === 'string')))
}
export const list = <Entry extends v.GenericSchema>(entry: Entry) => v.nullish(v.array(entry))
export const between = (min: number, max: number) => v.nullish(v.pipe(requiredNumber, v.minValue(min), v.maxValue(max)))
