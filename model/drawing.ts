import * as v from 'valibot'
import { id, optionalNumber, record, text } from './record'

export enum DrawingObjectType { Line = 1, Text = 2 }

/** x0, y0, x1, y1... in the picture under the drawing: x from -1 at its left edge to 1, y from -1 at its lower edge to 1. */
const points = v.array(v.number())

export const drawingObjectRecord = record({
  type: v.enum(DrawingObjectType),
  /** rgba(255,0,0,1.0) */
  color: text(64),
  /** Widths and sizes are those of a picture shown 1024 pixels wide. */
  penWidth: optionalNumber,
  /** Of a label the upper left corner. */
  points,
  fontSize: optionalNumber,
  text: text(512),
})
export type DrawingObject = v.InferOutput<typeof drawingObjectRecord>

/** What was drawn over a picture, or a signature. */
export const scrubRecord = record({
  id: optionalNumber,
  /** The record that owns the picture: its share id, else its id. */
  projectId: id,
  /** The picture. */
  refId: optionalNumber,
  type: text(32),
  /** Strokes of older drawings, which are always blue. */
  lines: v.nullish(v.array(record({ line: points }))),
  objects: v.nullish(v.array(drawingObjectRecord)),
})
export type Scrub = v.InferOutput<typeof scrubRecord>
export type ScrubLine = NonNullable<Scrub['lines']>[number]

/** The drawing of a picture that was turned a quarter to the right. */
export const turnDrawing = <Drawing extends Pick<Scrub, 'lines' | 'objects'>>(drawing: Drawing): Drawing => ({
  ...drawing,
  lines: drawing.lines?.map((stroke) => ({ ...stroke, line: turn(stroke.line) })),
  objects: drawing.objects?.map((object) => ({ ...object, points: turn(object.points) })),
})

/** (x, y) becomes (y, -x). */
const turn = (points: number[]) => points.map((_, index) => (index % 2 ? 0 - points[index - 1] : points[index + 1] ?? 0))
