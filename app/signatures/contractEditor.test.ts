import { beforeEach, expect, test, vi } from 'vitest'
import * as errors from '../core/dialogs/errors'
import { http } from '../core/http/http'
import { contractEditor } from './contractEditor'
import { contractService } from './contractService'

let retry: (() => void) | undefined
vi.spyOn(errors, 'showError').mockImplementation((_failure, options) => { retry = options?.retry })
const get = vi.spyOn(contractService, 'getContract')
const save = vi.spyOn(contractService, 'saveContract')
const done = vi.fn()
beforeEach(() => { vi.clearAllMocks() })

test('a document keeps its own contract text, also if the contract could not be loaded at first or was deleted', async () => {
  const project = { contractId: 7, contract: 'As sent' }
  get.mockRejectedValueOnce({ status: -1 }).mockResolvedValueOnce({ id: 7, name: 'Roofs', contract: 'Newer', def: true })
  const editor = contractEditor({ project }, done)
  await vi.waitFor(() => expect(retry).toBeDefined())
  expect(editor.isLoading).toBe(true)
  await retry!()
  expect(editor).toMatchObject({ id: 7, name: 'Roofs', contract: 'As sent', def: true, isLoading: false })
  expect(editor.isModified()).toBe(false)
  // Without an edit, the older text of the document doesn't replace that of the business.
  const put = vi.spyOn(http, 'put').mockResolvedValue({ id: 7 })
  await editor.save()
  expect(put.mock.calls.map(([, , query]) => query)).toEqual([{ modified: '' }])

  get.mockRejectedValueOnce({ status: 404 })
  const orphan = contractEditor({ project }, done)
  await vi.waitFor(() => expect(orphan.isLoading).toBe(false))
  save.mockResolvedValueOnce({ id: 8 })
  await orphan.save()
  expect(save.mock.lastCall![0]).toMatchObject({ id: undefined, contract: 'As sent' })
  expect([project, done.mock.calls.length]).toEqual([{ contractId: 8, contract: 'As sent' }, 2])
})

test('a contract that could not be saved stays open and is created once, with what was typed since; hide() removes it from the document', async () => {
  const project = { contractId: null as number | null, contract: null as string | null }
  const editor = contractEditor({ project }, done)
  editor.choose({})
  Object.assign(editor, { name: 'Decks', contract: 'We build.' })
  save.mockRejectedValueOnce({ status: -1 }).mockResolvedValue({ id: 9, contract: 'We build.' })
  await editor.save()
  expect([done.mock.calls.length, project.contract]).toEqual([0, null])
  editor.contract = 'We build decks.'
  await retry!()
  const [[, key], [sent, again], [update]] = save.mock.calls
  expect([sent.name, again, project.contractId]).toEqual(['Decks', key, 9])
  expect(update).toMatchObject({ id: 9, contract: 'We build decks.' })
  editor.hide()
  expect(project).toEqual({ contractId: null, contract: null })
})
