import * as v from 'valibot'
import { amount, flag, id, optionalNumber, quantity, record, requiredNumber, text } from '../record'

const choice = record({ __type: optionalNumber, id: v.pipe(v.union([v.string(), v.number()]), v.transform(String)), label: text(8192) })
export type Choice = v.InferOutput<typeof choice>

/** A node of a design: a question of a form, or a group of questions or lines. `__type` decides which fields it has. */
export const formElementRecord = record({
  /** Given by the server; 0 until the node is stored, so several nodes may have this id. */
  id: optionalNumber,
  /** An ElementType, or an ElementKind in the designs of documents. */
  __type: requiredNumber,
  name: text(8192), description: text(8192), order: optionalNumber, visible: flag, mandatory: flag,
  /** Name in scripts, made from `name` unless the author typed one (`customPropName`). */
  propName: text(8192), customPropName: flag,
  /** The answer. */
  value: v.nullish(v.union([v.string(), v.number(), v.boolean()])),
  values: v.nullish(v.array(v.union([v.string(), v.number()]))),
  choices: v.nullish(v.array(choice)),
  children: v.nullish(v.array(v.lazy((): v.GenericSchema<unknown, FormElement> => formElementRecord))),
  // Numbers, texts, dates: unit and format
  unitCategory: text(32), unit: text(32), defaultUnit: text(32), format: optionalNumber,
  // The root of a template
  script: text(1_000_000), data: v.nullish(v.looseObject({})), imageId: id, hideSectionHeader: flag, allowBidRequest: flag,
  // References to items of the catalogue
  selector: text(1024), max: optionalNumber,
  /** The names of the chosen items by their references, given by the server. */
  names: v.nullish(v.record(v.string(), v.string())),
  // Pictures: the group of uploads
  refId: id,
  // Info
  text: text(65_536), style: text(32), visibleInResult: flag,
  // Position and address
  auto: flag, latitude: optionalNumber, longitude: optionalNumber,
  addressLine1: text(512), addressLine2: text(512), city: text(255), state: text(128), zipCode: text(32), country: text(128),
  // Action
  action: optionalNumber, executeOn: optionalNumber, options: v.nullish(v.looseObject({ status: optionalNumber, projectId: id })),
  // Item
  quantity, price: amount,
})
export interface FormElement extends v.InferOutput<typeof formElementRecord> {
  children?: FormElement[] | null
}
