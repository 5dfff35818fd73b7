import { expect, test } from 'vitest'
import { add, deepClone, diff } from './objects'

test('changes are merged into the existing objects of a record', () => {
  const shown = { a: 1, b: [{ x: 1, y: 2 }, { x: 5 }], c: { d: 'old', e: 'same' }, id: '7', gone: 3 }
  const answer = { a: 2, b: [{ x: 2, y: 2 }], c: { d: 'new', e: 'same', f: { g: 1 } }, id: 7, fresh: [{ h: 1 }] }
  const [first] = shown.b
  const changes = diff(shown, answer)
  expect(changes).toEqual({ a: 2, b: [{ x: 2 }, { x: 5 }], c: { d: 'new', f: { g: 1 } }, gone: undefined, fresh: [{ h: 1 }] })

  expect(add(shown, changes)).toBe(shown)
  expect(shown).toEqual({ a: 2, b: [{ x: 2, y: 2 }, { x: 5 }], c: { d: 'new', e: 'same', f: { g: 1 } }, id: '7', fresh: [{ h: 1 }] })
  expect(shown.b[0]).toBe(first)
})

test.each<[string, unknown, unknown, unknown]>([
  ['nothing new', { a: 1 }, undefined, { a: 1 }],
  ['nothing old', null, { a: 1 }, { a: 1 }],
  ['to zero', { a: 1 }, { a: 0 }, { a: 0 }],
  ['from nothing to zero', {}, { a: 0 }, {}],
  ['more entries than before', [{ a: 1 }], [{ a: 1 }, { a: 2 }], [undefined]],
])('finds the difference: %s', (_, before, after, expected) => expect(diff(before, after)).toEqual(expected))

test('data from outside can\'t change the prototype of objects', () => {
  add({}, JSON.parse('{"__proto__": {"admin": true}}'))
  expect({}).not.toHaveProperty('admin')
  const original = { a: [{ b: 1 }] }
  deepClone(original).a[0].b = 2
  expect(original.a[0].b).toBe(1)
})
