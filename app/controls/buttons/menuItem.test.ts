import { expect, test } from 'vitest'
import { shownItems, type MenuItem } from './menuItem'

const line: MenuItem = {}
const hidden: MenuItem = { label: 'hidden', visible: () => false }
const broken: MenuItem = { label: 'broken', visible: () => { throw new Error('no record') } }
const [a, b]: MenuItem[] = [{ label: 'A' }, { label: 'B', visible: () => true }]

test.each([
  [[line, a, line, line, b, line], 'A - B'],
  [[a, line, hidden, line, b], 'A - B'],
  [[a, line, hidden], 'A'],
  [[broken, b], 'B'],
  [[hidden, line], ''],
  [undefined, ''],
])('a menu shows separators only between entries: %#', (items, shown) => {
  expect(shownItems(items).map(({ label }) => label ?? '-').join(' ')).toBe(shown)
})
