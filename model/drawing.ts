import * as v from 'valibot'
import { id, optionalNumber, record, text } from './record'

export enum DrawingObjectType { Line = 1, Text = 2 }

/** Points as x0, y0, x1, y1... on the picture: x runs from -1 (left edge) to 1 (right edge), y from -1 (lower edge) to 1 (upper edge). */
const points = v.array(v.number())

export const drawingObjectRecord = record({
  /** A random key from the page that has drawn it. Older strokes have none. */
  id: text(64),
  type: v.enum(DrawingObjectType),
  /** rgba(255,0,0,1.0) */
  color: text(64),
  /** Pen width and font size in pixels, for a picture that is 1024 pixels wide. */
  penWidth: optionalNumber,
  /** For a text, its upper left corner. */
  points,
  fontSize: optionalNumber,
  text: text(512),
})
export type DrawingObject = v.InferOutput<typeof drawingObjectRecord>

/** A drawing on top of a picture, or a signature. */
export const scrubRecord = record({
  id: optionalNumber,
  /** Share id, or else id, of the record that has the picture. */
  projectId: id,
  /** Id of the picture under the drawing. */
  refId: optionalNumber,
  type: text(32),
  /** Strokes of older drawings, which are always blue. */
  lines: v.nullish(v.array(record({ line: points }))),
  objects: v.nullish(v.array(drawingObjectRecord)),
  /** The keys of the `objects` that were erased. Only with this list, the server merges a saved drawing with the strokes of others. */
  erased: v.nullish(v.array(v.string())),
})
export type Scrub = v.InferOutput<typeof scrubRecord>
export type ScrubLine = NonNullable<Scrub['lines']>[number]

/** Returns the key of a stroke or text, by which drawings are merged. */
export const strokeKey = ({ id, points }: DrawingObject) => id ?? String(points)

/** Turns a drawing by 90° to the right, together with its picture. */
export const turnDrawing = <Drawing extends Pick<Scrub, 'lines' | 'objects'>>(drawing: Drawing): Drawing => ({
  ...drawing,
  lines: drawing.lines?.map((stroke) => ({ ...stroke, line: turn(stroke.line) })),
  objects: drawing.objects?.map((object) => ({ ...object, points: turn(object.points) })),
})

/** Turns points by 90° to the right: (x, y) becomes (y, -x). */
const turn = (points: number[]) => points.map((_, index) => (index % 2 ? 0 - points[index - 1] : points[index + 1] ?? 0))
