// @vitest-environment jsdom
import { effectScope, reactive, ref } from 'vue'
import { expect, onTestFinished, test, vi } from 'vitest'
import type { ShoppingItem } from '../../../model/documents/shoppingItem'
import { alert, endPopup, popup } from '../../core/dialogs/messages'
import { isWaiting } from '../../core/dialogs/waits'
import { on } from '../../core/events'
import { freshPage } from '../../core/pageState'
import { documentRecords, loadedDocument } from '../documentRecords'
import { documentLines } from './documentLines'
import { projectService } from '../projectService'
import { lineWrites, type LineMeans } from './lineWrites'
import { shoppingListService } from './shoppingListService'

/** The writes of a document with the lines 1 and 2. */
function opened(fetchProject = vi.fn(), goOnInNextVersion = async () => false, project = reactive({ items: [{ id: 1 }, { id: 2 }] })) {
  freshPage()
  const means = {
    saved: { records: { project } }, place: { getActiveProjectId: () => 7 },
    editing: { linesAreStoredBy() {}, goOnInNextVersion }, status: { beginWork() {} }, loading: { fetchProject },
  }
  const screen = effectScope()
  onTestFinished(() => { screen.stop() })
  return screen.run(() => lineWrites(means as unknown as LineMeans))!
}

test('a moved line names the line before it: the server may have others between them, which the page doesn\'t show yet', async () => {
  const update = vi.spyOn(shoppingListService, 'updateShoppingItem').mockResolvedValue({})
  opened().typeInto(2, { order: 1 })
  await vi.waitFor(() => expect(update.mock.calls).toEqual([[7, { id: 2, order: 1 }, undefined, 1]]))
})

test('lines that are moved in turn while the server is slow are stored in the order of the page', async () => {
  const update = vi.spyOn(shoppingListService, 'updateShoppingItem').mockClear().mockResolvedValue({})
  const project = reactive({ items: [1, 2, 3].map((id) => ({ id })) })
  const { typeInto } = opened(undefined, undefined, project)
  for (const [moved, ...ids] of [[1, 2, 1, 3], [3, 3, 2, 1], [1, 3, 1, 2]]) {
    project.items.sort((a, b) => ids.indexOf(a.id) - ids.indexOf(b.id))
    typeInto(moved, { order: 1 })
  }
  await vi.waitFor(() => expect(update.mock.calls.map(([, { id }, , after]) => [id, after])).toEqual([[1, 2], [3, 0], [1, 3]]))
})

test('a moved line stays in its place while the document is loaded again', () => {
  vi.spyOn(shoppingListService, 'updateShoppingItem').mockReturnValue(new Promise(() => {}))
  const project = reactive({ items: [{ id: 1 }, { id: 2 }] })
  opened(undefined, undefined, project).typeInto(2, { order: 1 })
  project.items = [{ id: 2 }, { id: 1 }]
  expect(project.items.map(({ id }) => id)).toEqual([1, 2])
})

test('a refused price is undone if the user cancels the retry, but not if another message replaces the question', async () => {
  const update = vi.spyOn(shoppingListService, 'updateShoppingItem').mockRejectedValue({ status: 500 })
  const fetchProject = vi.fn()
  const lines = opened(fetchProject)
  const change = async (line: ShoppingItem) => {
    update.mockClear()
    lines.typeInto(line.id, line)
    dispatchEvent(new Event('focusout'))
    await vi.waitFor(() => expect(popup.shown?.buttons).toHaveLength(2))
    return update.mock.calls.map(([, { id, customPrice }]) => [id, customPrice])
  }
  expect(await change({ id: 1, customPrice: 99 })).toEqual([[1, 99]])
  alert({ caption: 'Something else' })
  endPopup()
  expect(await change({ id: 2, customPrice: 5 })).toEqual([[1, 99]])
  expect(fetchProject).not.toHaveBeenCalled()

  endPopup(popup.shown!.buttons.at(-1)!.act)
  await vi.waitFor(() => expect(fetchProject).toHaveBeenCalled())
})

test('changes wait for the connection, hold up the closing of the page, and are then sent in the order in which they were made, those of one line together', async () => {
  const update = vi.spyOn(shoppingListService, 'updateShoppingItem').mockRejectedValue({ status: -1 })
  const { typeInto, write } = opened()
  typeInto(1, { status: 'closed' })
  await vi.waitFor(() => expect(popup.shown).toBeTruthy())
  endPopup()
  typeInto(2, { customPrice: 5 })
  await write(async () => { order.push('new line') })
  typeInto(2, { customPrice: 50, customQuantity: 3 })
  expect(popup.shown).toBeUndefined()
  const canClose = () => dispatchEvent(new Event('beforeunload', { cancelable: true }))
  expect(canClose()).toBe(false)

  const order: unknown[] = []
  update.mockImplementation(async (_id, line) => {
    order.push(line)
    return line
  })
  dispatchEvent(new Event('focusout'))
  await vi.waitFor(() => expect(order).toEqual([{ id: 1, status: 'closed' }, { id: 2, customPrice: 50, customQuantity: 3 }, 'new line']))
  await vi.waitFor(() => expect(canClose()).toBe(true))
})

test('if the document was sent meanwhile, the user is asked only once what to do with all changes', async () => {
  const update = vi.spyOn(shoppingListService, 'updateShoppingItem').mockClear().mockRejectedValue({ status: 409, data: { code: 'document_sent' } })
  const fetchProject = vi.fn()
  const ask = vi.fn().mockResolvedValue(false)
  const { typeInto } = opened(fetchProject, ask)
  typeInto(1, { customPrice: 50 })
  typeInto(2, { customPrice: 60 })
  dispatchEvent(new Event('focusout'))
  await vi.waitFor(() => expect(fetchProject).toHaveBeenCalled())
  await new Promise((done) => setTimeout(done))
  expect([update.mock.calls.length, ask.mock.calls.length]).toEqual([1, 1])
})

test.each([-1, 500])('a failure with status %d is shown after the user has typed the next number, not in the middle of it', async (status) => {
  let refuse = (_failure: object) => {}
  const update = vi.spyOn(shoppingListService, 'updateShoppingItem').mockClear()
    .mockImplementation(() => new Promise((_, refused) => { refuse = refused }))
  const { typeInto } = opened()
  typeInto(1, { customPrice: 50 })
  dispatchEvent(new Event('focusout'))
  await vi.waitFor(() => expect(update).toHaveBeenCalled())
  typeInto(2, { customPrice: 1 })
  refuse({ status })
  await new Promise((done) => setTimeout(done, 20))
  expect(popup.shown).toBeUndefined()
  typeInto(2, { customPrice: 12 })
  dispatchEvent(new Event('focusout'))
  await vi.waitFor(() => expect(update).toHaveBeenCalledTimes(2))
  refuse({ status })
  await vi.waitFor(() => expect(popup.shown).toBeTruthy())
  endPopup()
})

test('a price that is typed while the quantity is on its way loads nothing, and closing the page sends only the price', async () => {
  const answers: ((stored: ShoppingItem) => void)[] = []
  const update = vi.spyOn(shoppingListService, 'updateShoppingItem').mockClear()
    .mockImplementation(() => new Promise((answer) => { answers.push(answer) }))
  const fetchProject = vi.fn()
  const { typeInto } = opened(fetchProject)
  typeInto(1, { customQuantity: 3 })
  dispatchEvent(new Event('focusout'))
  await vi.waitFor(() => expect(update).toHaveBeenCalled())
  typeInto(1, { customPrice: 50 })
  dispatchEvent(new Event('pagehide'))
  expect(update.mock.calls.map(([, line]) => line)).toEqual([{ id: 1, customQuantity: 3 }, { id: 1, customPrice: 50 }])
  answers[0]({ customQuantity: 3, customPrice: 40 })
  await new Promise((done) => setTimeout(done))
  expect(fetchProject).not.toHaveBeenCalled()
})

test('a price is saved while the document is still being loaded after a new line', async () => {
  const update = vi.spyOn(shoppingListService, 'updateShoppingItem').mockClear().mockResolvedValue({ customPrice: 50 })
  const fetchProject = vi.fn().mockReturnValue(new Promise(() => {}))
  const { typeInto, write } = opened(fetchProject)
  write(async () => {})
  await vi.waitFor(() => expect(fetchProject).toHaveBeenCalled())
  typeInto(1, { customPrice: 50 })
  dispatchEvent(new Event('focusout'))
  await vi.waitFor(() => expect(update).toHaveBeenCalled())
})

test.each([
  ['the next version, to which a colleague has added a line', 7, [3, 1, 2], 2], ['a copy of an old version', 8, [4, 5], 5],
])('what is typed into a line of a sent document is saved in the same line of %s', async (_, id, ids, typed) => {
  const update = vi.spyOn(shoppingListService, 'updateShoppingItem').mockClear().mockResolvedValue({})
  const project = reactive({ id: 7, items: [{ id: 1 }, { id: 2 }] as ShoppingItem[] })
  const next = { id, items: ids.map((line) => ({ id: line })) }
  const means = {
    saved: { records: { project } }, place: { getActiveProjectId: () => id }, selectedGroup: ref(null), status: { beginWork() {} },
    editing: {
      linesAreStoredBy() {}, enableEdition: async (edit: (edited: typeof project) => unknown) => edit(Object.assign(project, next)),
    },
  }
  const lines = effectScope().run(() => documentLines(means as unknown as Parameters<typeof documentLines>[0]))!
  lines.shoppingItemChange(1, { status: 'closed' })
  await vi.waitFor(() => expect(update.mock.calls.map(([, line]) => line.id)).toEqual([typed]))
})

test('if a new line is refused, the other lines stay, also if the document was loaded again meanwhile', async () => {
  freshPage()
  vi.spyOn(shoppingListService, 'addShoppingItem').mockRejectedValue({ status: 500 })
  const project = reactive({ id: 7, items: [{ id: 1 }] as ShoppingItem[] })
  let stored: ShoppingItem[] = []
  const means = {
    saved: { records: { project } }, place: { getUrlDetails: () => ({ root: 'estimate' }) }, selectedGroup: ref(null),
    loading: { fetchProject: async () => { project.items = [...stored] } },
    editing: {
      linesAreStoredBy() {}, ensureStored: async () => 7,
      enableEdition: (edit: () => unknown) => edit(),
    },
  }
  const { addItem } = effectScope().run(() => documentLines(means as unknown as Parameters<typeof documentLines>[0]))!
  on('select-product', ({ answer }) => answer({ customName: 'Railing' }))
  for (const ids of [[1], [1, 2]]) {
    stored = ids.map((id) => ({ id }))
    const added = addItem()
    await vi.waitFor(() => expect(popup.shown).toBeTruthy())
    expect(project.items).toHaveLength(2)
    endPopup(popup.shown!.buttons.at(-1)!.act)
    await added
    expect(project.items.map(({ id }) => id)).toEqual(ids)
  }
})

test('new and deleted lines stay so while the document is loaded again, and a new line that was loaded already is shown once', async () => {
  let store = (_line: ShoppingItem) => {}
  const add = vi.spyOn(shoppingListService, 'addShoppingItem').mockClear().mockReturnValue(new Promise((stored) => { store = stored }))
  const remove = vi.spyOn(shoppingListService, 'removeShoppingItem').mockClear().mockReturnValue(new Promise(() => {}))
  const project = reactive({ id: 7, items: [{ id: 1 }, { id: 2 }] as ShoppingItem[] })
  const means = {
    saved: { records: { project } }, place: { getUrlDetails: () => ({ root: 'estimate' }), getActiveProjectId: () => 7 },
    selectedGroup: ref(null), loading: { fetchProject() {} },
    editing: {
      linesAreStoredBy() {}, ensureStored: async () => 7, enableEdition: (edit: (edited: typeof project) => unknown) => edit(project),
    },
  }
  const { addItem, removeShoppingItem } = effectScope().run(() => documentLines(means as unknown as Parameters<typeof documentLines>[0]))!
  const shown = () => project.items.map(({ id, customName }) => customName ?? id)
  on('select-product', ({ answer }) => answer({ customName: 'Railing' }))
  addItem()
  await vi.waitFor(() => expect(shown()).toEqual([1, 2, 'Railing']))
  expect(add.mock.calls[0][3], 'the line before it').toBe(2)
  removeShoppingItem(0)
  project.items = [{ id: 1 }, { id: 2 }, { id: 3 }]
  expect(shown()).toEqual([2, 3, 'Railing'])
  store({ id: 3 })
  await vi.waitFor(() => expect(shown()).toEqual([2, 'Railing']))
  await vi.waitFor(() => expect(remove).toHaveBeenCalled())
  expect(isWaiting(), 'the page is blocked').toBe(false)
})

test('notes that could not be saved yet are kept when a section is deleted', async () => {
  vi.spyOn(shoppingListService, 'removeShoppingItem').mockResolvedValue(undefined)
  const saved = documentRecords()
  const design = { __type: 1, children: [{ id: 2, __type: 11, name: 'Roof' }] }
  saved.saved.take(loadedDocument({ id: 7, description: 'Deck', design, items: [{ id: 1, productId: 0, elementId: 2 }] }))
  const { project } = saved.records
  project!.description = 'Porch'
  const means = {
    saved, place: { getActiveProjectId: () => 7 }, selectedGroup: ref(null), loading: { fetchProject: async () => {} },
    editing: { linesAreStoredBy() {}, enableEdition: (edit: (edited: typeof project) => unknown) => edit(project) },
  }
  const lines = effectScope().run(() => documentLines(means as unknown as Parameters<typeof documentLines>[0]))!
  await lines.removeShoppingItem(0)
  const update = vi.spyOn(projectService, 'updateProject').mockResolvedValue({})
  await saved.saved.save()
  expect(update.mock.calls.map(([, modified]) => modified)).toEqual([['description']])
})
