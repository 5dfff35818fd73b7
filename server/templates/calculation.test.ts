import { expect, test } from 'vitest'
import type { ProductItem } from '../../model/documents/productItem'
import { ShoppingItemOp, type ShoppingItem } from '../../model/documents/shoppingItem'
import { ElementType } from '../../model/forms/elementType'
import type { FormElement } from '../../model/forms/formElement'
import { calculateForm, mergeLines } from './calculation'
import { scriptRunner } from './scriptRunner'

const board: ProductItem = {
  label: 'Pine board',
  value: {
    productMappingId: 7, estimatedUnitPrice: 9.5,
    unitQuantity: 8, unitCategory: 'length', unit: 'ft', defaultUnitCategory: 'length', defaultUnit: 'ft',
  },
}
const unpriced: ProductItem = { label: 'Oak board', value: { productMappingId: 9 } }
const free: ProductItem = { label: 'Visit', value: { productMappingId: 10, estimatedUnitPrice: 0 } }
const cedar: ProductItem = { label: 'Cedar board', value: { productMappingId: 8, minUnitPrice: 14, maxUnitPrice: 21 } }
const runner = scriptRunner()
const means = {
  run: (script: string, form: object) => runner('me', script, form as Record<string, unknown>),
  find: async (selector: string) => ({ boards: [board, cedar], oak: [unpriced, board], visit: [free, board] })[selector] ?? [],
}

test('a template calculates lines from its answers, and its script can change the questions', async () => {
  const choices = [{ id: '1', label: 'Pine' }, { id: '2', label: 'Cedar' }]
  const form: FormElement = {
    id: 3, __type: ElementType.Form, name: 'Deck',
    script: `
      form.width.name = 'Width in metres'
      form.wood.value = 1
      form.note.visible = form.width.value > 3
      form.delivery.quantity = 2
      form.note.text = form.width.value * 2
      addItem{selector = 'boards', quantity = 20}
      addItem{selector = 'oak', quantity = 2}
      addItem{selector = 'visit', quantity = 1}
      addItem{selector = form.posts.values[1], quantity = 4}
      addItem{name = 'Labor', quantity = 1.5, price = 60, unitCategory = 'time', unit = 'h'}`,
    children: [
      { id: 4, __type: ElementType.Numeric, name: 'Width', propName: 'width', value: 4 },
      { id: 5, __type: ElementType.SingleChoice, name: 'Wood', propName: 'wood', value: '2', choices },
      { id: 6, __type: ElementType.Info, name: 'Note', propName: 'note', visible: false, text: 'Mind the slope' },
      { id: 7, __type: ElementType.Item, name: 'Delivery', propName: 'delivery', visible: true, quantity: 1, price: 40 },
      { id: 8, __type: ElementType.Item, name: 'Hidden', propName: 'hidden', visible: false },
      { id: 9, __type: ElementType.Image, name: 'Photo', propName: 'photo', value: 512 },
      { id: 10, __type: ElementType.ProductSelector, name: 'Posts', propName: 'posts', values: ['#61'], names: { '#61': 'Cedar post' } },
    ],
  }
  // The second time, the question has its new label, and the script still finds it.
  for (let time = 0; time < 2; time++) {
    const lines = await calculateForm(form, means)
    expect(lines).toMatchObject([
      { line: { name: 'Delivery', inputQuantity: 2, customQuantity: 2, customPrice: 40 }, prices: [40, 40] },
      { line: { name: 'Pine board', inputQuantity: 20, customQuantity: 3, customPrice: 9.5, unit: 'ft', productMappingId: 7 }, prices: [9.5, 21] },
      { line: { name: 'Oak board', customQuantity: 2, customPrice: undefined }, prices: [] },
      { line: { name: 'Visit', customPrice: 0 }, prices: [0, 0] },
      { line: { name: 'Cedar post', customQuantity: 4 }, prices: [] },
      { line: { name: 'Labor', inputQuantity: 1.5, customQuantity: 1.5, customPrice: 60, unit: 'h' }, prices: [60, 60] },
    ])
  }
  expect(form.children![2].text).toBe('8')
  expect(form.children!.map(({ name, value, visible }) => [name, value, visible])).toEqual([
    ['Width in metres', 4, undefined], ['Wood', '1', undefined], ['Note', undefined, true], ['Delivery', undefined, true],
    ['Hidden', undefined, false], ['Photo', 512, undefined], ['Posts', undefined, undefined],
  ])
})

test('while an answer is missing, its hidden question appears, but no line', async () => {
  const area: FormElement = { __type: ElementType.Numeric, name: 'Area', propName: 'area', visible: false }
  const fee: FormElement = { __type: ElementType.Item, name: 'Small job', propName: 'fee', visible: false, quantity: 1, price: 50 }
  const script = 'if form.area.value < 10 then form.fee.visible = true end\nform.area.visible = true'
  await expect(calculateForm({ __type: ElementType.Form, script, children: [area, fee] }, means)).rejects.toMatchObject({ key: 'scriptNoAnswer' })
  expect([area.visible, fee.visible]).toEqual([true, false])
})

test('a new calculation keeps what was typed; everything else follows the answers, also which lines there are', () => {
  const { Auto, Update, Delete } = ShoppingItemOp
  const given = (name: string, quantity: number, price: number) => ({
    name, calculatedName: name, custom: Auto, inputQuantity: quantity, quantity, customQuantity: quantity, price, customPrice: price,
  })
  const stored = (name: string, change: ShoppingItem = {}) => ({ ...given(name, 4, 25), ...change })
  const before = [
    // The user has moved the second board to the top.
    stored('Board', { calculatedName: 'Board #2', custom: Update, inputQuantity: 5, customQuantity: 5, typed: ['quantity'] }), stored('Board'),
    stored('Stairs', { custom: Update, customPrice: 30, typed: ['price'] }),
    stored('Post', { custom: Update, customName: 'Cedar post', name: 'Cedar post', customPrice: null, typed: ['item'] }),
    stored('Labor', { custom: Update, description: 'Two people', typed: ['description'] }),
    stored('Sand', { description: '4 bags' }), stored('Railing', { custom: Update, customPrice: 30, typed: ['price'] }),
    stored('Nails', { custom: Delete }), stored('Gate', { custom: Delete }),
  ].map((line, id) => ({ ...line, id }))
  const names = ['Board', 'Board', 'Nails', 'Stairs', 'Post', 'Labor', 'Sand', 'Stain']
  const after = mergeLines(before, names.map((name) =>
    ({ ...given(name, 6, 26), ...name === 'Sand' && { calculatedName: '#7' }, description: '6 bags' })))
  const text = ({ id, name, customQuantity, customPrice, description }: ShoppingItem) =>
    [id, name, customQuantity, customPrice, description]
  expect(after.map(text)).toEqual([
    [1, 'Board', 6, 26, '6 bags'], [0, 'Board', 5, 26, '6 bags'], text(before[7]), [2, 'Stairs', 6, 30, '6 bags'],
    [3, 'Cedar post', 6, null, '6 bags'], [4, 'Labor', 6, 26, 'Two people'], [5, 'Sand', 6, 26, '6 bags'],
    [undefined, 'Stain', 6, 26, '6 bags'], text(before[8]),
  ])
  // An item of the form that was hidden before doesn't get what was typed into a line of the same name.
  const labor = { ...given('Labor', 2, 60), id: 1, custom: Update, customPrice: 80, typed: ['price' as const] }
  expect(mergeLines([labor], [{ ...given('Labor', 1, 60), calculatedName: 'labor' }, given('Labor', 3, 60)]).map(text))
    .toEqual([[undefined, 'Labor', 1, 60, undefined], [1, 'Labor', 3, 80, undefined]])
})

test('a line keeps its item and price when this item was deleted, or when a colleague who may not see it changes the answers', () => {
  const feet = { unitCategory: 'length', unit: 'ft', itemUnitCategory: 'length', itemUnit: 'ft', itemUnitQuantity: 8 }
  const item = { ...feet, name: 'Cedar board', calculatedName: 'cedar', productMappingId: 61, price: 18.5, customPrice: 18.5 }
  const old = { ...item, id: 1, inputQuantity: 20, quantity: 3, customQuantity: 3, custom: ShoppingItemOp.Auto }
  const line = { name: 'cedar', calculatedName: 'cedar', missing: 'cedar', inputQuantity: 30, quantity: 30, customQuantity: 30 }
  expect(mergeLines([old], [line])).toMatchObject([{ ...item, inputQuantity: 30, customQuantity: 4 }])
})
