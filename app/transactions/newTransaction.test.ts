import { expect, test, vi } from 'vitest'
import { clientService } from '../client/clientService'
import { authPersistence } from '../core/device/authPersistence'
import { perBusiness } from '../core/http/pageBusiness'
import { router, screen } from '../core/navigation/router'
import { projectService } from '../documents/projectService'
import { create, placeOf } from './newTransaction'

test.each([
  [{}, { id: 12 }, { projectId: 12, clientId: 3 }],
  [{ projectId: 12 }, {}, { projectId: 12, clientId: 3 }],
  [{ projectId: 9 }, {}, { projectId: 9 }],
  [{}, {}, {}],
])('a new expense for %j starts with document and client of the last one, unless that document was deleted: %j', async (request, project, place) => {
  authPersistence.setValue(perBusiness('ExpenseLastProjectId'), 12)
  authPersistence.setValue(perBusiness('ExpenseLastClientId'), 3)
  vi.spyOn(projectService, 'getProjectItem').mockResolvedValue(project)
  expect(await placeOf('Expense', request)).toEqual(place)
})

test.each([
  [() => Promise.resolve({ id: 3 }), { clientId: 3 }],
  [() => Promise.resolve({ id: 3, deleted: true }), {}],
  [() => Promise.reject({ status: 403 }), {}],
])('without a document, it starts with the last client, if the user can still choose that client: %#', async (getClient, place) => {
  authPersistence.setValue(perBusiness('ExpenseLastProjectId'), '')
  authPersistence.setValue(perBusiness('ExpenseLastClientId'), 3)
  vi.spyOn(clientService, 'getClient').mockImplementation(getClient)
  expect(await placeOf('Expense', {})).toEqual(place)
})

test('a new record opens, unless the user has gone back before it was stored', async () => {
  const open = vi.spyOn(router, 'push').mockResolvedValue(undefined)
  const store = async () => ({ id: 7 })
  await create('expense', store)
  expect(open).toHaveBeenCalledTimes(1)
  await create('expense', () => {
    Object.assign(screen, { key: screen.key + 1, cameBack: true })
    return store()
  })
  expect(open).toHaveBeenCalledTimes(1)
})
