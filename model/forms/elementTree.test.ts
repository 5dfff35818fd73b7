import { expect, test } from 'vitest'
import { isDone, isEmptyForm } from './answers'
import { canMoveElement, getSortedChildren, moveElement, sortItems } from './elementOrder'
import { addElement, generateUniqueName, getElementIdsToRoot, getFormElementFromId, lastSection, newDesign, removeElement } from './elementTree'
import { ElementType } from './elementType'
import type { FormElement } from './formElement'

const { Form, Section, Numeric, Checkbox, MultipleChoice, Address, Info, Text, Item, Project } = ElementType
const node = (id: number, children: FormElement[] = [], more: Partial<FormElement> = {}): FormElement =>
  ({ id, __type: children.length ? Section : Numeric, name: `n${id}`, children, ...more })

test('new elements without an id can be removed separately, and added elements get their ids from the server', () => {
  const [first, second] = [node(0), node(0)]
  const root = newDesign(node(1, [first, second]))
  expect(removeElement(root, second)).toBe(true)
  expect(root.children![0].children).toEqual([first])
  expect([removeElement(root, second), removeElement(root, root)]).toEqual([false, false])
  addElement(root, node(7, [node(8)]))
  expect([getElementIdsToRoot(root, 8), root.children!.at(-1)!.children![0].id]).toEqual([[], 0])
})

test('an element is found in its template, and new lines go into the last section or template', () => {
  const root = newDesign(node(1, [node(2), node(3, [node(4)])], { __type: Form }))
  expect([1, 2, 4, 9].map((id) => getFormElementFromId(root, id)?.id)).toEqual([1, 1, 3, undefined])
  expect([root, newDesign(node(1, [node(2)]))].map((one) => lastSection(one)?.id)).toEqual([3, 1])
})

test('an element changes places with its neighbour; at the end of a section, the whole section moves', () => {
  const root = newDesign()
  root.children = [node(1, [node(2), node(3)]), node(4, [node(5), node(6)])]
  const [one, four] = root.children
  const shown = () => getSortedChildren(root).map((section) => getSortedChildren(section).map(({ id }) => id))
  // A new element has no order yet.
  moveElement(root, one.children![1], -1)
  expect(shown()).toEqual([[3, 2], [5, 6]])
  moveElement(root, four.children![0], -1)
  expect(shown()).toEqual([[5, 6], [3, 2]])
  expect([canMoveElement(root, four.children![0], -1), canMoveElement(root, four.children![0], 1)]).toEqual([false, true])
})

test('lines are sorted like the sections of the design, each after its heading', () => {
  const root = newDesign()
  root.children = [node(1, [node(2)], { order: 2 }), node(3, [], { order: 1 }), node(4)]
  const lines = [[4, 0], [1, 5, 9], [2, 5], [3, 6, 2], [3, 7, 1], [1, 0, 20], [0, 0], [99, 5], [3, 0, 8], [0, 5, 99]]
    .map(([elementId, productId, order]) => ({ elementId, productId, order }))
  expect(sortItems(root, lines).map(({ elementId, productId }) => [elementId, productId]))
    .toEqual([[0, 5], [0, 0], [99, 5], [3, 0], [3, 7], [3, 6], [1, 0], [1, 5], [2, 5], [4, 0]])
})

test.each<[string, Partial<FormElement>, boolean]>([
  ['a number 0', { __type: Numeric, value: 0 }, false],
  ['an unticked checkbox', { __type: Checkbox, value: false }, false],
  ['no ticked choice', { __type: MultipleChoice, values: [] }, false],
  ['a ticked choice', { __type: MultipleChoice, values: ['1'] }, true],
  ['three parts of an address', { __type: Address, addressLine1: '1 Main St', city: 'Troy', state: 'NY' }, false],
  ['the whole address', { __type: Address, addressLine1: '1 Main St', city: 'Troy', state: 'NY', zipCode: '12180' }, true],
  ['an invalid email address', { __type: Text, format: 2, value: 'dora@example' }, false],
  ['a text without a question', { __type: Info }, true],
])('whether a mandatory question is answered: %s', (_, fields, done) => {
  const form = (visible: boolean) => newDesign(node(1, [], { ...fields, visible, mandatory: true }))
  expect([isDone(form(true)), isDone(form(false))]).toEqual([done, true])
})

test('a form with only lines and sections is empty', () => {
  const form = (type: ElementType, visible = true) => node(1, [node(2, [], { __type: type, visible })], { __type: Project, visible: true })
  expect([form(Item), form(Section), form(Info, false), form(Info)].map(isEmptyForm)).toEqual([true, true, true, false])
})

test('a name that is taken gets a number', () => {
  const all = ['Kitchen', ...Array.from({ length: 999 }, (_, index) => `Kitchen_${index + 1}`)]
  expect([all.slice(0, 2), ['kitchen'], all].map((taken) => generateUniqueName((name) => taken.includes(name), 'Kitchen'))).toEqual(['Kitchen_2', 'Kitchen', 'Kitchen'])
})
