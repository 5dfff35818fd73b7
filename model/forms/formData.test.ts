import { expect, test } from 'vitest'
import { ElementType } from './elementType'
import { buildData, createDefaultPropName } from './formData'
import type { FormElement } from './formElement'

test('scripts can read the answers by the names of the questions', () => {
  const choices = ['1', ' 2', '1.5', 'oak'].map((id) => ({ id, label: id }))
  const form: FormElement = {
    __type: ElementType.Form, name: 'Deck', children: [
      { __type: ElementType.Numeric, name: 'Width', value: 4 },
      { __type: ElementType.Numeric, name: 'Width', value: 5 },
      { __type: ElementType.Numeric, name: 'Depth', propName: 'width', customPropName: true },
      { __type: ElementType.SingleChoice, name: 'Wood', choices, value: ' 2' },
      { __type: ElementType.SingleChoice, name: 'Stain', choices, value: '3' },
      { __type: ElementType.MultipleChoice, name: 'Extras', choices, values: ['1.5', '9', 'oak', '1'] },
      { __type: ElementType.Image, name: 'Type', value: 17 },
      { __type: ElementType.Text, propName: '__proto__', customPropName: true, value: 'x' },
      { __type: ElementType.Section, children: [{ __type: ElementType.Text, name: 'Width', value: 'inner' }] },
    ],
  }
  expect(buildData(form)).toMatchObject({
    form: {
      type: 100, name: 'Deck', width: { value: 4 }, width_1: { value: 5 }, width_2: { name: 'Depth' }, wood: { value: 2 }, stain: { value: undefined },
      extras: { values: ['1.5', 'oak', 1] }, type_1: { value: true }, __proto___1: { value: 'x' }, answer: { width: { value: 'inner' } },
    },
  })
  form.children![0].name = 'Length'
  buildData(form)
  expect(form.children!.slice(0, 2).map(({ propName }) => propName)).toEqual(['length', 'width'])
})

test.each([
  ['Width of the room (ft)', 'width_of_the_room_ft_'],
  ['2nd floor area', '_2nd_floor_area'],
  ['How many windows do you need to replace today?', 'how_many_windows_do_you'],
  ['', '_'],
])('the question "%s" has the name %s in scripts', (name, property) => expect(createDefaultPropName(name)).toBe(property))
