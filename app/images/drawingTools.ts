import { reactive, shallowRef } from 'vue'
import { DrawingObjectType, type DrawingObject } from '../../model/drawing'
import { simpleInput } from '../core/dialogs/messages'
import { randomKey } from '../core/records/createOnce'
import { res } from '../core/texts/texts'
import type { DrawingController } from './drawingController'
import { blue, isEmpty, toDrawing, type Drawing } from './paintDrawing'
import type { StoredScrub } from './scrubService'

export enum DrawingAction { FreeLineBlue = 1, FreeLineRed = 2, EraseLine = 3, Line = 4, Undo = 5, Text = 6 }

type Pen = Pick<DrawingObject, 'color' | 'penWidth'>

/** The functions of an editable picture for the component that contains it, which passes an empty object to be filled. */
export interface ScrubControl {
  /** Saves the drawing. Returns undefined if there is nothing to save. */
  save?: () => Promise<StoredScrub> | undefined
  /** Saves the drawing when the page closes. */
  saveOnClosing?: () => void
  isSignatureType?: () => boolean
  /** The tool in use. */
  action?: DrawingAction
  undo?: () => void
  drawPen?: (action: DrawingAction, pen: Pen) => void
  drawLine?: () => void
  addText?: () => void
  erase?: () => void
  eraseAll?: () => void
}

/** A point of a drawing. Coordinates go from -1 to 1: x from left to right, y from bottom to top. */
type Point = readonly [x: number, y: number]

/** Returns whether a point lies in the box around a stroke. */
function surrounds(points: number[], [x, y]: Point) {
  const [xs, ys] = [0, 1].map((odd) => points.filter((_, index) => index % 2 === odd))
  return x >= Math.min(...xs) && x <= Math.max(...xs) && y >= Math.min(...ys) && y <= Math.max(...ys)
}

/** The tools that change a drawing: pens, line, label, eraser and undo. */
export function drawingTools(controller: DrawingController, control: ScrubControl) {
  let pen: Pen = { color: blue, penWidth: 4 }
  let start: Point | undefined
  /** The stroke that is being drawn. */
  const stroke = shallowRef<Drawing>(toDrawing())
  const chosen = reactive(control)

  function undo() {
    const { lines, objects } = controller.drawing
    if (isEmpty(controller.drawing)) return
    if (controller.isSignatureType()) controller.change({ lines: [], objects: [] })
    else controller.change(objects.length ? { objects: objects.slice(0, -1) } : { lines: lines.slice(0, -1) })
  }

  function use(action: DrawingAction, other = pen) {
    pen = other
    chosen.action = action
  }

  Object.assign(chosen, {
    action: DrawingAction.FreeLineBlue,
    undo,
    drawPen: use,
    drawLine: () => use(DrawingAction.Line),
    addText: () => use(DrawingAction.Text),
    erase: () => use(DrawingAction.EraseLine),
    eraseAll: () => controller.change({ lines: [], objects: [] }),
  } satisfies ScrubControl)

  const add = (object: DrawingObject) => controller.change({ objects: [...controller.drawing.objects, { ...object, id: randomKey() }] })

  async function addLabel(points: number[]) {
    const { color } = pen
    const text = await simpleInput({ caption: res('DRAW.ADDTEXTCAPTION'), msg: res('DRAW.ADDTEXT') })
    if (text?.trim()) add({ type: DrawingObjectType.Text, color, points, fontSize: 20, text })
  }

  /** Removes the newest stroke at a point. */
  function erase(at: Point) {
    const { lines, objects } = controller.drawing
    const object = objects.findLast(({ type, points }) => type === DrawingObjectType.Line && surrounds(points, at))
    if (object) return controller.change({ objects: objects.filter((other) => other !== object) })
    const old = lines.findLast(({ line }) => surrounds(line, at))
    if (old) controller.change({ lines: lines.filter((other) => other !== old) })
  }

  function press(point: Point) {
    start = point
    if (chosen.action === DrawingAction.EraseLine) erase(point)
    else if (chosen.action !== DrawingAction.Text) trace([...point])
  }

  const trace = (points: number[]) => {
    stroke.value = toDrawing({ objects: [{ type: DrawingObjectType.Line, ...pen, points }] })
  }

  function move(points: Point[]) {
    const [drawn] = stroke.value.objects
    if (!drawn) return
    trace(chosen.action === DrawingAction.Line ? [...start!, ...points.at(-1)!] : [...drawn.points, ...points.flat()])
  }

  function release() {
    const [drawn] = stroke.value.objects
    stroke.value = toDrawing()
    // A tap becomes a dot.
    if (drawn) add(drawn.points.length > 2 ? drawn : { ...drawn, points: [...start!, ...start!] })
    else if (start && chosen.action === DrawingAction.Text) addLabel([...start])
    start = undefined
  }

  return reactive({ chosen, stroke, press, move, release })
}
