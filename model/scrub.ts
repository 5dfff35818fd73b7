import * as v from 'valibot'
import { id, number, record, text } from './record'

export enum DrawingObjectType { Line = 1, Text = 2 }

/** A stroke or a label. Points are x0, y0, x1, y1 ... from -1 to 1, y upwards; widths and sizes are meant for a picture 1024 px wide. */
export const drawingObject = record({
  type: v.enum(DrawingObjectType), color: text(64), penWidth: number, points: v.array(v.number()), fontSize: number, text: text(512),
})
export type DrawingObject = v.InferOutput<typeof drawingObject>

/** What is drawn over a picture, a signature too. */
export const scrubRecord = record({
  /** `projectId` is the id or share id of the record that holds the picture, `refId` the picture. */
  id: number, projectId: id, refId: id, type: text(32),
  /** Strokes in their older form. */
  lines: v.nullish(v.array(record({ line: v.array(v.number()) }))),
  objects: v.nullish(v.array(drawingObject)),
})
export type Scrub = v.InferOutput<typeof scrubRecord>
