import { DrawingObjectType, type DrawingObject, type Scrub, type ScrubLine } from '../../model/drawing'

export interface Size { width: number, height: number }

/** The drawing over a picture. Each change creates a new object, so that components notice it. */
export interface Drawing { lines: ScrubLine[], objects: DrawingObject[] }

export const blue = 'rgba(0,0,255,1.0)'
export const red = 'rgba(255,0,0,1.0)'
/** The width of a picture for which pen widths and font sizes are given. For other widths, they are scaled. */
const fullWidth = 1024

const none: never[] = []
export const toDrawing = (scrub?: Partial<Pick<Scrub, 'lines' | 'objects'>>): Drawing =>
  ({ lines: scrub?.lines ?? none, objects: scrub?.objects ?? none })
export const isEmpty = ({ lines, objects }: Drawing) => !lines.length && !objects.length

/** Returns the largest size in which a picture fits into a box. */
export function fit(box: Size, { width, height }: Size): Size {
  const scale = Math.min(box.width / width, box.height / height)
  return { width: width * scale, height: height * scale }
}

/**
 * Returns the part of a picture in which two drawings differ: left, top, width and height in whole pixels.
 * If a label has changed, this is the whole picture, because only the canvas knows the width of a text.
 */
export function changedPart(before: Drawing, after: Drawing, size: Size) {
  const all = [0, 0, size.width, size.height] as const
  if (before.lines !== after.lines) return all
  const [old, fresh] = [new Set(before.objects), new Set(after.objects)]
  const changed = [...before.objects.filter((object) => !fresh.has(object)), ...after.objects.filter((object) => !old.has(object))]
  if (changed.some(({ type }) => type === DrawingObjectType.Text)) return all
  let [left, top, right, bottom] = [Infinity, Infinity, -Infinity, -Infinity]
  for (const { points } of changed) {
    for (let index = 0; index + 1 < points.length; index += 2) {
      const [x, y] = toPixels(points[index], points[index + 1], size)
      ;[left, top, right, bottom] = [Math.min(left, x), Math.min(top, y), Math.max(right, x), Math.max(bottom, y)]
    }
  }
  const margin = 6 // half the width of the widest stroke, and its soft edge
  ;[left, top] = [Math.floor(left - margin), Math.floor(top - margin)]
  return [left, top, Math.ceil(right + margin) - left, Math.ceil(bottom + margin) - top] as const
}

/** Paints a drawing for a picture of this size, beginning at the upper left corner of the canvas. */
export function paintDrawing(context: CanvasRenderingContext2D, { lines, objects }: Drawing, size: Size) {
  context.lineCap = context.lineJoin = 'round'
  for (const { line } of lines) paintStroke(context, { points: line, color: blue, penWidth: 5 }, size)
  for (const object of objects) (object.type === DrawingObjectType.Text ? paintLabel : paintStroke)(context, object, size)
}

const toPixels = (x: number, y: number, { width, height }: Size) => [(x + 1) * width / 2, (1 - y) * height / 2] as const

export const strokeWidth = (penWidth: number, { width }: Size) => Math.min(10, Math.max(1, penWidth * width / fullWidth))

type Stroke = Pick<DrawingObject, 'points' | 'color' | 'penWidth'>

function paintStroke(context: CanvasRenderingContext2D, { points, color, penWidth }: Stroke, size: Size) {
  const [x, y] = toPixels(points[0], points[1], size)
  context.strokeStyle = color ?? blue
  context.lineWidth = strokeWidth(penWidth ?? 5, size)
  context.beginPath()
  context.moveTo(x, y)
  // A canvas doesn't paint lines without length, but a tap has to become a dot.
  context.lineTo(x + 0.01, y)
  let last: readonly number[] = [x, y]
  for (let index = 2; index + 1 < points.length; index += 2) {
    const next = toPixels(points[index], points[index + 1], size)
    // Points less than two pixels from the last one are left out: they take time and can't be seen.
    if (index + 3 < points.length && Math.abs(next[0] - last[0]) + Math.abs(next[1] - last[1]) < 2) continue
    context.lineTo(...next)
    last = next
  }
  context.stroke()
}

/** Paints a text on a pale background of its colour. It isn't rotated with the picture, so it may have to be moved to fit into it. */
function paintLabel(context: CanvasRenderingContext2D, { points, color, fontSize, text }: DrawingObject, size: Size) {
  const height = 2 * (fontSize ?? 20) * size.width / fullWidth
  const margin = height / 5
  const lines = (text ?? '').split('\n')
  context.fillStyle = color ?? blue
  context.textBaseline = 'top'
  context.font = `${height}px Consolas, Menlo, "courier new", monospace`
  const width = Math.max(...lines.map((line) => context.measureText(line).width))
  const inside = (at: number, length: number, room: number) => Math.max(margin, Math.min(at, room - length - margin))
  const [left, top] = toPixels(points[0], points[1], size)
  const [x, y] = [inside(left, width, size.width), inside(top, height * lines.length, size.height)]
  context.globalAlpha = 0.2
  context.fillRect(x - margin, y - margin, width + 2 * margin, height * lines.length + 2 * margin)
  context.globalAlpha = 1
  lines.forEach((line, index) => context.fillText(line, x, y + index * height))
}
