import { expect, test } from 'vitest'
import { addChoice, categoryChanged } from './choices'
import { ElementType } from './elementType'
import type { FormElement } from './formElement'

test.each([
  [['3', 'abc', '7b'], '', '8'], [[], '', '1'], [['1', 'oak'], 'oak', '2'], [['1'], ' oak ', 'oak'],
])('a new choice beside %j with the wanted id "%s" gets the id %s', (ids, wished, id) => {
  const element: FormElement = { __type: ElementType.SingleChoice, choices: ids.map((id) => ({ id, label: id })) }
  addChoice(element, 'Cedar', wished)
  expect(element.choices!.at(-1)).toMatchObject({ id, label: 'Cedar' })
})

test('after a change of the category, a number has the first unit of that category', () => {
  const units = ['length', 'area', 'money', null].map((unitCategory) => {
    const element: FormElement = { __type: ElementType.Numeric, unitCategory, defaultUnit: 'm' }
    categoryChanged(element)
    return element.defaultUnit
  })
  expect(units).toEqual(["'", 'ft2', null, null])
})
