import { expect, test } from 'vitest'
import { DrawingObjectType, turnDrawing } from './drawing'

test('a drawing is rotated together with its picture', () => {
  const drawing = {
    id: 7,
    lines: [{ line: [0, 1, -1, 0.5] }],
    objects: [{ type: DrawingObjectType.Text, text: 'dry', points: [-0.5, 0.25] }],
  }
  const turned = turnDrawing(drawing)
  expect(turned).toEqual({ id: 7, lines: [{ line: [1, 0, 0.5, 1] }], objects: [{ type: DrawingObjectType.Text, text: 'dry', points: [0.25, 0.5] }] })
  expect([1, 2, 3].reduce(turnDrawing, turned)).toEqual(drawing)
})
