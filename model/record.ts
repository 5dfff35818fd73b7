import * as v from 'valibot'

/** Creates a schema that checks the named fields and keeps all others. For an update with only some of the fields use v.partial(record). */
export function record<Fields extends v.ObjectEntries>(fields: Fields) {
  return v.looseObject(fields) as unknown as v.ObjectSchema<Fields, undefined>
}

const largest = Number.MAX_SAFE_INTEGER
/** A number, which may come as text: "12.5". Larger whole numbers could not be read from the database again. */
export const requiredNumber = v.pipe(
  v.union([v.number(), v.pipe(v.string(), v.decimal())]), v.transform(Number), v.minValue(-largest), v.maxValue(largest))

// Types for the fields of a record: { name: text(255), paid: flag }. Values may be missing, except for `required...` and `word`.
export function requiredText(length: number) {
  return v.pipe(v.string(), v.maxLength(length))
}
export function text(length: number) {
  return v.nullish(requiredText(length))
}
/** Makes any type optional. */
export const part = <Entry extends v.GenericSchema>(entry: Entry) => v.nullish(entry)
export const word = <const Words extends readonly string[]>(words: Words) => v.picklist(words)
export const optionalNumber = v.nullish(requiredNumber)
const upTo = (most: number) => v.pipe(requiredNumber, v.minValue(-most), v.maxValue(most))
/** An amount within the limits of the input fields. */
export const requiredAmount = upTo(99_999_999.99)
export const amount = v.nullish(requiredAmount)
export const quantity = v.nullish(upTo(99_999_999.9999))
export const flag = v.nullish(v.boolean())
/** A point in time as ISO text: 2026-03-01T17:30:00.000Z. Such texts sort by time, as long as years have four digits. */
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
