import { expect, test, vi } from 'vitest'
import type { Project } from '../../model/documents/project'
import { ProjectStatus } from '../../model/documents/projectStatus'
import { endPopup, popup } from '../core/dialogs/messages'
import { shoppingListService } from '../documents/lines/shoppingListService'
import { projectService } from '../documents/projectService'
import { itemLine } from './itemLine'

const { Accepted, Sent, Viewed } = ProjectStatus

test.each([
  ['has viewed it', Viewed, 0, Viewed],
  ['has accepted it, after a question to the user', Accepted, 1, Accepted],
])('an item of a sent estimate can be changed if the client meanwhile %s', async (_, now, asked, kept) => {
  const sent = { id: 7, typeId: 0, status: Sent, isFrozen: true, ownedSameTeam: true, items: [{ id: 8 }] }
  vi.spyOn(shoppingListService, 'getShoppingItems').mockResolvedValue(sent)
  const change = vi.spyOn(shoppingListService, 'updateShoppingItem').mockResolvedValue({} as never)
  const made: Project[] = []
  vi.spyOn(projectService, 'newProject').mockImplementation(async (project, seen) => {
    if (seen?.seenStatus !== now) throw { status: 409, data: { code: 'status_changed', status: now } }
    made.push(project)
    // A colleague has added the first line.
    return { ...project, isFrozen: false, items: [{ id: 3 }, { id: 8 }] }
  })
  const line = itemLine({ label: 'Paint' }, { projectId: '7', itemId: '8', groupName: undefined, elementId: undefined, order: undefined })
  await line.load()
  line.apply()
  const storing = line.store()
  if (asked) {
    await vi.waitFor(() => expect(popup.shown).toBeTruthy())
    expect(made).toEqual([])
    endPopup(popup.shown!.buttons[0].act)
  }
  await storing
  expect(made.map(({ status }) => status)).toEqual([kept])
  expect(change.mock.lastCall![1]).toMatchObject({ id: 8, customName: 'Paint' })
})

test('a quantity that is changed after a lost response gets into the new line', async () => {
  vi.spyOn(shoppingListService, 'getShoppingItems').mockResolvedValue({ id: 7, typeId: 0, items: [] })
  vi.spyOn(shoppingListService, 'addShoppingItem').mockRejectedValueOnce({ status: -1 }).mockResolvedValue({ id: 4, customQuantity: 5 })
  const change = vi.spyOn(shoppingListService, 'updateShoppingItem').mockReset().mockResolvedValue({})
  const line = itemLine({ label: 'Paint' }, { projectId: '7', itemId: '0', groupName: undefined, elementId: undefined, order: undefined })
  await line.load()
  line.view.inputQuantity = 5
  await line.store().catch(() => {})
  line.view.inputQuantity = 8
  await line.store()
  expect(change.mock.lastCall![1]).toMatchObject({ id: 4, customQuantity: 8 })
})
