import { effectScope } from 'vue'
import { beforeEach, expect, onTestFinished, test, vi } from 'vitest'
import type { Client } from '../../model/client'
import type { Project } from '../../model/documents/project'
import { clientService } from '../client/clientService'
import { isWaiting } from '../core/dialogs/waits'
import { broadcast } from '../core/events'
import { freshPage } from '../core/pageState'
import { documentLoading } from './documentLoading'
import { documentRecords } from './documentRecords'
import { imageWaits, type ImageWaits } from './imageWaits'
import { shoppingListService } from './lines/shoppingListService'
import { addPromise } from './pendingWrites'
import { projectService } from './projectService'

const estimate: Project = { id: 7, typeId: 0, name: '12', owned: true, ownedSameTeam: true }
/** The requests for the document, which the test answers. */
let requests: { answer: (project: Project) => void, refuse: (failure: object) => void }[]

function begin(wait = imageWaits()) {
  const document = documentRecords()
  const place = { baseUrl: '/estimate', getActiveProjectId: () => '7' } as never
  const loading = effectScope().run(() => documentLoading(document, {
    flags: { client: true }, place, wait, saveAll: async () => {}, updateAmounts() {}, selectGroup() {},
  }))!
  return { ...loading, records: document.records }
}
async function opened(project = estimate, wait?: ImageWaits) {
  const loading = begin(wait)
  requests.shift()!.answer(project)
  await vi.waitFor(() => expect(loading.loaded.value).toBe(true))
  return loading
}

beforeEach(() => {
  freshPage()
  requests = []
  vi.spyOn(shoppingListService, 'getShoppingItems').mockImplementation(() =>
    new Promise((answer, refuse) => { requests.push({ answer, refuse }) }))
  vi.spyOn(projectService, 'getPaymentSourceProjects').mockResolvedValue({ projectList: [] })
  vi.spyOn(clientService, 'getClient').mockImplementation(async (id) => {
    if (id === 13) throw { status: 500 }
    return { id } as Client
  })
})

test('before a document is sent, its page waits for the newest load, and learns when that one fails', async () => {
  const { readAll, records } = await opened()
  for (const isRefused of [false, true]) {
    const end = vi.fn()
    readAll().then(() => end('read'), () => end('failed'))
    broadcast('seen-again')
    await vi.waitFor(() => expect(requests).toHaveLength(2))
    const [first, second] = requests.splice(0)
    first.answer(estimate)
    await new Promise((done) => setTimeout(done))
    expect(end).not.toHaveBeenCalled()
    if (isRefused) second.refuse({ status: 0 })
    else second.answer({ ...estimate, clientId: 3 })
    await vi.waitFor(() => expect(end).toHaveBeenCalledWith(isRefused ? 'failed' : 'read'))
    expect(records.client).toEqual({ id: 3 })
  }
})

test('a document is loaded again if something was saved during the request, and a failure of that second request is reported', async () => {
  const { readAll, records } = await opened()
  const reading = readAll()
  await addPromise(Promise.resolve())
  requests.shift()!.answer({ ...estimate, name: 'outdated' })
  await vi.waitFor(() => expect(requests).toHaveLength(1))
  // This one ends after the answer.
  addPromise(new Promise((stored) => setTimeout(stored, 20)))
  requests.shift()!.answer({ ...estimate, name: 'outdated' })
  await vi.waitFor(() => expect(requests).toHaveLength(1))
  requests.shift()!.refuse({ status: 500 })
  await expect(reading).rejects.toEqual({ status: 500 })
  expect(records.project).toMatchObject({ name: '12', priceDirty: false })
})

test('if the first load has failed, the page still waits until everything is there', async () => {
  let arrive = (_client: Client) => {}
  vi.spyOn(clientService, 'getClient').mockReturnValue(new Promise((done) => { arrive = done }))
  const { loaded, records, readAll } = begin()
  requests.shift()!.refuse({ status: -1 })
  await vi.waitFor(() => expect(loaded.value).toBe(true))
  readAll()
  requests.shift()!.answer({ ...estimate, clientId: 3 })
  await vi.waitFor(() => expect(records.project).toBeDefined())
  expect(loaded.value).toBe(false)
  arrive({ id: 3 })
  await vi.waitFor(() => expect(loaded.value).toBe(true))
})

test('a client who was removed from the document disappears from its page; one who could not be loaded stays', async () => {
  const { readAll, records } = await opened({ ...estimate, clientId: 3, propertyId: 4 })
  expect([records.client, records.property]).toEqual([{ id: 3 }, { id: 4 }])
  const reading = readAll()
  requests.shift()!.answer({ ...estimate, clientId: 13, propertyId: null })
  await expect(reading).rejects.toEqual({ status: 500 })
  expect([records.client, records.property]).toEqual([{ id: 3 }, undefined])
})

test('a printed page waits as long as its pictures arrive one after another, and not again when it is loaded again', async () => {
  vi.useFakeTimers()
  onTestFinished(() => { vi.useRealTimers() })
  const wait = imageWaits(true)
  const project = { ...estimate, images: [{ scrubId: 5 }, { scrubId: 6 }, { scrubId: 7 }] }
  const { readAll } = await opened(project, wait)
  for (let arrived = 0; arrived < 2; arrived++) {
    vi.advanceTimersByTime(6000)
    wait.stop()
  }
  vi.advanceTimersByTime(6000)
  expect(isWaiting()).toBe(true)
  vi.advanceTimersByTime(6000)
  expect(isWaiting()).toBe(false)
  const reading = readAll()
  requests.shift()!.answer(project)
  await reading
  expect(isWaiting()).toBe(false)
})
