import { afterEach, beforeEach, expect, test, vi } from 'vitest'
import { effectScope } from 'vue'
import type { ProductItem } from '../../model/documents/productItem'
import { ItemProvider } from '../../model/documents/itemProviderFilter'
import { itemProvider } from '../controls/search/itemProvider'
import { endPopup, popup } from '../core/dialogs/messages'
import { itemEntryController, type EntryOptions, type ItemEntry } from './itemEntryController'
import { productService } from './productService'

const product = (label: string, value: ProductItem['value']): ProductItem => ({ label, value })
const catalogue = [
  product('Board', { productMappingId: 7, estimatedUnitPrice: 9, unitQuantity: 8, unitCategory: 'length', unit: 'ft', defaultUnitCategory: 'length', defaultUnit: 'ft' }),
  product('Board, cedar', { productMappingId: 8, estimatedUnitPrice: 14 }),
  product('Build a deck', { productMappingId: 9, projectId: 3 }),
]

let scope: ReturnType<typeof effectScope>
beforeEach(() => {
  vi.useFakeTimers()
  scope = effectScope()
  vi.spyOn(productService, 'searchProducts').mockImplementation(async ({ search = '' }) =>
    catalogue.filter(({ label }) => label.toLowerCase().includes(search.toLowerCase())))
})
afterEach(() => {
  scope.stop()
  vi.useRealTimers()
  vi.restoreAllMocks()
})

function entry(options: EntryOptions = {}, more: object = {}) {
  const added: ItemEntry[] = []
  const view = scope.run(() => itemEntryController({ options, add: (line) => { added.push(line) }, openForm: () => {}, ...more }))!
  return { view, added, type: async (text: string) => { view.typeName(text); await vi.advanceTimersByTimeAsync(250) } }
}

test('Enter chooses the item with exactly the typed name or the highlighted row, otherwise the typed text', async () => {
  const cases = [
    { text: 'Board', moves: [], name: 'Board', price: 9, unit: 'length-ft' },
    { text: 'board', moves: [], name: 'board', price: null, unit: null },
    { text: 'boa', moves: [1], name: 'Board', price: 9, unit: 'length-ft' },
    { text: 'boa', moves: [6], name: 'Board, cedar', price: 14, unit: null },
    { text: 'boa', moves: [6, -6], name: 'Board', price: 9, unit: 'length-ft' },
    { text: ' Site visit ', moves: [1], name: 'Site visit', price: null, unit: null },
    { text: 'Build a deck', moves: [], name: 'Build a deck', price: null, unit: null },
  ]
  for (const { text, moves, ...line } of cases) {
    const { view, added, type } = entry()
    await type(text)
    for (const by of moves) view.moveHighlight(by)
    for (const step of ['quantity', 'price', 'price']) {
      if (view.step === 'item') view.take()
      else view.next()
      expect(view.step).toBe(step)
    }
    expect(added).toMatchObject([line])
  }
})

test('right after typing, arrow keys and Enter don\'t choose from the results for the beginning of the text', async () => {
  const chosen = entry()
  await chosen.type('boa')
  chosen.view.typeName('board, c')
  chosen.view.moveHighlight(1)
  await chosen.view.take()
  expect(chosen.view.entry).toMatchObject({ name: 'Board, cedar', price: 14 })

  const exact = entry()
  exact.view.typeName('Board')
  exact.view.moveHighlight(1)
  await exact.view.take()
  expect(exact.view.entry).toMatchObject({ name: 'Board', price: 9 })

  const typed = entry()
  await typed.type('Board')
  typed.view.typeName('Board, used')
  await typed.view.take()
  expect(typed.view.entry).toMatchObject({ name: 'Board, used', price: null })
})

test('rewording the name keeps the catalogue item and the price of the line, emptying it removes the item', async () => {
  async function itemsOf({ view, type }: ReturnType<typeof entry>, texts: string[]) {
    const items = []
    for (const text of texts) {
      await type(text)
      items.push(view.entry.product?.value?.productMappingId)
    }
    return items
  }
  const line = entry({}, { known: { name: 'Board, wet', price: 7.5, product: catalogue[0] } })
  await line.type('Board')
  line.view.take()
  expect([line.view.step, line.view.entry.price]).toEqual(['quantity', 7.5])
  line.view.goTo('item')
  await line.type('boa')
  line.view.moveHighlight(1)
  line.view.take()
  expect([line.view.entry.name, line.view.entry.price], 'chosen in the list').toEqual(['Board', 9])
  expect(await itemsOf(line, ['Plank', 'Board, cedar', 'Board, sawn', '', 'Plank'])).toEqual([7, 8, 7, undefined, undefined])
  const added = entry()
  added.view.choose(catalogue[0])
  expect(await itemsOf(added, ['Board, sawn', 'Nails', 'Board, sawn'])).toEqual([7, undefined, undefined])
})

test('the quantity is in the unit of the line or counts pieces that each hold 8 ft', () => {
  const { view } = entry()
  view.choose(catalogue[0])
  expect(view.counted).toEqual({ unit: 'length-ft' })
  view.entry.unit = null
  expect(view.counted).toEqual({ unit: 'length-ft', holds: 8 })
})

test('a search result that arrives after the user has gone on is ignored', async () => {
  const { view, type } = entry()
  await type('cedar')
  view.choose(catalogue[1])
  view.goTo('item')
  view.typeName('Board')
  view.take()
  await vi.advanceTimersByTimeAsync(1000)
  expect([view.step, view.isListOpen, view.entry.product]).toEqual(['quantity', false, undefined])
})

test('hidden steps are skipped; a line needs a name, and a selection an existing item', async () => {
  const job = entry({ hidePrice: true })
  job.view.goTo('quantity')
  job.view.next()
  expect(popup.shown).toBeDefined()
  endPopup()
  await vi.advanceTimersByTimeAsync(0)
  expect([job.view.step, job.added]).toEqual(['item', []])
  await job.type('Paint')
  job.view.take()
  job.view.next()
  expect(job.added).toMatchObject([{ name: 'Paint', quantity: 1 }])

  const choice = entry({ hideQuantity: true, hidePrice: true }, { selectionOnly: true })
  await choice.type('nothing like it')
  choice.view.take()
  expect([choice.view.isListOpen, choice.added]).toEqual([true, []])
  await choice.type('cedar')
  choice.view.moveHighlight(1)
  choice.view.take()
  expect(choice.added).toMatchObject([{ name: 'Board, cedar' }])
})

test('the list opens with all items whatever the field contains, and searches again when the source changes', async () => {
  const { view } = entry({}, { known: { name: 'Old name' } })
  view.toggleList()
  await vi.advanceTimersByTimeAsync(0)
  expect([view.found?.length, view.entry.name]).toEqual([catalogue.length, 'Old name'])
  itemProvider.value = ItemProvider.Providers
  await vi.advanceTimersByTimeAsync(250)
  expect(productService.searchProducts).toHaveBeenLastCalledWith(expect.objectContaining({ selector: 'public,!private,!team,!template' }))
  view.toggleList()
  expect(view.isListOpen).toBe(false)
})

test('all sources are searched while the business has no items of its own', async () => {
  vi.mocked(productService.searchProducts).mockImplementation(async ({ selector }) => (selector === 'private,team,!public' ? [] : catalogue))
  itemProvider.value = ItemProvider.MyItems
  const { view, type } = entry()
  await type('board')
  expect([itemProvider.value, view.found?.length]).toEqual([ItemProvider.All, catalogue.length])
  scope.stop()
  expect(itemProvider.value).toBe(ItemProvider.MyItems)
})
