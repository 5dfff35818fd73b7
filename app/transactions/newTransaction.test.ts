import { expect, test } from 'vitest'
import { authPersistence } from '../core/device/authPersistence'
import { hereAlone } from '../core/http/pageBusiness'
import { placeOf } from './newTransaction'

test.each([
  [{}, { projectId: 12, clientId: 3 }],
  [{ projectId: 12 }, { projectId: 12, clientId: 3 }],
  [{ projectId: 9 }, { projectId: 9, clientId: undefined }],
])('a new expense for %j begins where the last one was, with the client of that project alone', (request, place) => {
  authPersistence.setUserValue(hereAlone('ExpenseLastProjectId'), 12)
  authPersistence.setUserValue(hereAlone('ExpenseLastClientId'), 3)
  expect(placeOf('Expense', request)).toEqual(place)
})
