import { expect, test } from 'vitest'
import type { ProductItem } from '../../model/documents/productItem'
import { ShoppingItemOp, type ShoppingItem } from '../../model/documents/shoppingItem'
import { ElementType } from '../../model/forms/elementType'
import type { FormElement } from '../../model/forms/formElement'
import { calculateForm, mergeLines } from './calculation'
import { scriptRunner } from './scriptRunner'

const board: ProductItem = {
  label: 'Pine board',
  value: { productMappingId: 7, estimatedUnitPrice: 9.5, unitQuantity: 8, unitCategory: 'length', unit: 'ft', defaultUnitCategory: 'length', defaultUnit: 'ft' },
}
const cedar: ProductItem = { label: 'Cedar board', value: { productMappingId: 8, minUnitPrice: 14, maxUnitPrice: 21 } }
const runner = scriptRunner()
const means = {
  run: (script: string, form: object) => runner('me', script, form as Record<string, unknown>),
  find: (selector: string) => (selector === 'boards' ? [board, cedar] : []),
}

test('a template gives lines by its answers, and its script may change its questions', async () => {
  const form: FormElement = {
    id: 3, __type: ElementType.Form, name: 'Deck',
    script: `
      form.width.name = 'Width in metres'
      form.wood.value = 1
      form.note.visible = form.width.value > 3
      form.delivery.quantity = 2
      addItem{selector = 'boards', quantity = 20}
      addItem{name = 'Labor', quantity = 1.5, price = 60, unitCategory = 'time', unit = 'h'}`,
    children: [
      { id: 4, __type: ElementType.Numeric, name: 'Width', propName: 'width', value: 4 },
      { id: 5, __type: ElementType.SingleChoice, name: 'Wood', propName: 'wood', value: '2', choices: [{ id: '1', label: 'Pine' }, { id: '2', label: 'Cedar' }] },
      { id: 6, __type: ElementType.Info, name: 'Note', propName: 'note', visible: false, text: 'Mind the slope' },
      { id: 7, __type: ElementType.Item, name: 'Delivery', propName: 'delivery', visible: true, quantity: 1, price: 40 },
      { id: 8, __type: ElementType.Item, name: 'Hidden', propName: 'hidden', visible: false },
      { id: 9, __type: ElementType.Image, name: 'Photo', propName: 'photo', value: 512 },
    ],
  }
  // Once more with the new label: the script still finds the question.
  for (let time = 0; time < 2; time++) {
    const lines = await calculateForm(form, means)
    expect(lines.map(({ line, prices }) => [line.name, line.inputQuantity, line.customQuantity, line.customPrice, line.unit, line.productMappingId, prices])).toEqual([
      ['Delivery', 2, 2, 40, undefined, undefined, [40, 40]],
      ['Pine board', 20, 3, 9.5, 'ft', 7, [9.5, 21]],
      ['Labor', 1.5, 1.5, 60, 'h', undefined, [60, 60]],
    ])
  }
  expect(form.children!.map(({ name, value, visible }) => [name, value, visible])).toEqual([
    ['Width in metres', 4, undefined], ['Wood', '1', undefined], ['Note', undefined, true], ['Delivery', undefined, true],
    ['Hidden', undefined, false], ['Photo', 512, undefined],
  ])
})

test('a new calculation keeps what was done by hand', () => {
  const { Auto, Add, Update, Delete } = ShoppingItemOp
  const line = (name: string, customQuantity: number, more: ShoppingItem = {}): ShoppingItem => ({ name, customQuantity, custom: Auto, ...more })
  const before = [
    { productId: 0, groupName: 'Deck', custom: Auto }, line('Board', 3, { id: 1, order: 4 }), line('Board', 5, { id: 2, custom: Update, customPrice: 8 }),
    line('Nails', 1, { id: 3, custom: Delete }), line('Gone', 1, { id: 4 }), line('Paint', 1, { id: 5, custom: Update }), line('Stain', 1, { id: 6, custom: Add }),
  ]
  const after = mergeLines(before, [line('Board', 6, { customPrice: 9 }), line('Board', 7, { customPrice: 9, quantity: 7 }), line('Nails', 2), line('Stain', 3)])
  expect(after.map(({ id, name, customQuantity, customPrice, custom, order }) => [id, name, customQuantity, customPrice, custom, order])).toEqual([
    [1, 'Board', 6, 9, Auto, 4], [2, 'Board', 5, 8, Update, undefined], [3, 'Nails', 1, undefined, Delete, undefined],
    [undefined, 'Stain', 3, undefined, Auto, undefined],
    [undefined, undefined, undefined, undefined, Auto, undefined], [5, 'Paint', 1, undefined, Update, undefined], [6, 'Stain', 1, undefined, Add, undefined],
  ])
  expect(after[1].quantity).toBe(7)
})
