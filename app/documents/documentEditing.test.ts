import { effectScope } from 'vue'
import { beforeEach, expect, test, vi } from 'vitest'
import type { Project } from '../../model/documents/project'
import { ProjectStatus } from '../../model/documents/projectStatus'
import { confirm, endPopup, popup } from '../core/dialogs/messages'
import { freshPage } from '../core/pageState'
import { documentEditing } from './documentEditing'
import { documentRecords, loadedDocument } from './documentRecords'
import { documentSending } from './documentSending'
import { documentStatus } from './documentStatus'
import { invoiceService } from './invoiceService'
import { shoppingListService } from './lines/shoppingListService'
import { projectService } from './projectService'
import { sendingService } from './sendingService'

interface Request {
  fields: Record<string, unknown>
  answer: (stored?: Partial<Project>) => void
  refuse: (status: number, code?: string) => void
}

const stored: Project = { id: 7, typeId: 0, name: '12', description: 'Deck', status: ProjectStatus.Draft, owned: true, ownedSameTeam: true }
let requests: Request[]

/** An estimate whose saves wait until the test answers them. */
function opened(project: Partial<Project> = {}) {
  const document = documentRecords()
  document.saved.take(loadedDocument({ ...stored, ...project }))
  const place = { getActiveProjectId: () => '7', updateProjectIdInUrl: () => {} }
  const editing = effectScope().run(() => documentEditing(document, place as never, () => {}))!
  return { ...document, editing, project: document.records.project! }
}
const nextRequest = async () => {
  await vi.waitFor(() => expect(requests).not.toHaveLength(0))
  return requests.shift()!
}
const press = async (button: number) => {
  await vi.waitFor(() => expect(popup.shown).toBeTruthy())
  endPopup(popup.shown!.buttons.at(button)!.act)
}

beforeEach(() => {
  freshPage()
  requests = []
  vi.spyOn(projectService, 'updateProject').mockImplementation((sent, modified) => new Promise((answer, refuse) => {
    const fields = Object.fromEntries(modified.map((name) => [name, sent[name as keyof Project]]))
    requests.push({
      fields,
      answer: (more) => answer({ ...stored, ...fields, ...more }),
      refuse: (status, code) => refuse({ status, data: { code, errorMsg: 'No' } }),
    })
  }))
})

test('quick changes become one request; text typed during that request is kept and sent next', async () => {
  const { editing, project } = opened()
  project.name = '1'
  const first = editing.projectChanged()
  project.name = '13'
  project.description = 'Deck and stairs'
  expect(editing.projectChanged()).toBe(first)
  const one = await nextRequest()
  expect(one.fields).toEqual({ name: '13', description: 'Deck and stairs' })
  project.name = '130'
  const second = editing.projectChanged()
  one.answer({ name: '13', estimatedCost: 90 })
  await first
  expect(project).toMatchObject({ name: '130', estimatedCost: 90 })

  const two = await nextRequest()
  expect(two.fields).toEqual({ name: '130' })
  const all = editing.saveAll()
  two.answer()
  await Promise.all([second, all])
  expect([project.name, requests]).toEqual(['130', []])
})

test('a document that was read anew keeps what was saved during the request', async () => {
  const { editing, project } = opened()
  let answer = (_read: Project) => {}
  const read = vi.spyOn(shoppingListService, 'getShoppingItems').mockReturnValueOnce(new Promise((done) => { answer = done }))
    .mockResolvedValue({ ...stored, description: 'Porch', name: '13' })
  const done = editing.readAnew()
  project.description = 'Porch'
  editing.projectChanged()
  ;(await nextRequest()).answer()
  await editing.saveAll()
  answer(stored)
  await done
  expect([project.description, project.name, read.mock.calls.length]).toEqual(['Porch', '13', 2])
})

test('if the user has left the document before its preview is ready, nothing is loaded', async () => {
  const { editing, records, saved } = opened()
  const screen = effectScope()
  const read = vi.fn()
  const { preview } = screen.run(() => documentSending({ records, saved }, editing, { readAll: read }, () => {}))!
  let isReady = () => {}
  const pdf = vi.spyOn(sendingService, 'pdf').mockReturnValue(new Promise((done) => { isReady = done }))
  const done = preview()
  await vi.waitFor(() => expect(pdf).toHaveBeenCalled())
  screen.stop()
  isReady()
  await done
  expect(read).not.toHaveBeenCalled()
})

test('if the client has accepted an estimate since the page was loaded, it is only deleted after another question', async () => {
  vi.spyOn(shoppingListService, 'getShoppingItems').mockResolvedValue({ ...stored, status: ProjectStatus.Accepted })
  const remove = vi.spyOn(projectService, 'deleteProject').mockResolvedValue(undefined)
  const { editing, records, saved } = opened()
  const { deleteProject } = effectScope().run(() => documentStatus({ records, saved }, editing, () => {}))!
  const keeps = deleteProject(() => {})
  await press(-1)
  await keeps
  expect(remove).not.toHaveBeenCalled()
})

test('if the response to a new status is lost and the user gives up, the next load shows the stored status', async () => {
  const { editing, records, saved, project } = opened()
  const { updateStatus } = effectScope().run(() => documentStatus({ records, saved }, editing, () => {}))!
  const done = updateStatus(ProjectStatus.Accepted)
  ;(await nextRequest()).refuse(-1)
  await press(-1)
  await done
  expect([project.status, saved.isChanged()]).toEqual([ProjectStatus.Draft, false])
  saved.take({ status: ProjectStatus.Accepted })
  expect(project.status).toBe(ProjectStatus.Accepted)
})

test.each<[string, Partial<Project>, number]>([
  ['it has another assignee', { assignee: 3 }, 1], ['it was paid', { paidAmount: 50 }, 0], ['its notes are new', { description: 'Porch' }, 0],
])('a reminder is sent only if the page shows what matters to the client: %s', async (_, change, times) => {
  const { editing, records, saved } = opened()
  const readAll = async () => saved.take(change)
  const { whenSeen } = effectScope().run(() => documentSending({ records, saved }, editing, { readAll }, () => {}))!
  const send = vi.fn()
  const done = whenSeen(send)
  if (!times) await press(0)
  await done
  expect(send).toHaveBeenCalledTimes(times)
})

test('an empty new estimate is stored before it is printed', async () => {
  vi.spyOn(projectService, 'createProject').mockResolvedValue({ ...stored, id: 8 })
  const { editing, project } = opened({ id: 'new-estimate' })
  expect(await editing.whenStored(() => project.id)).toBe(8)
})

test('notes typed after a lost response to the creation of an estimate are saved', async () => {
  vi.spyOn(projectService, 'createProject').mockRejectedValueOnce({ status: -1 })
    .mockResolvedValue({ ...stored, id: 8, description: 'Deck' })
  const { editing, project } = opened({ id: 'new-estimate', description: '' })
  project.description = 'Deck'
  await editing.saveProject().catch(() => {})
  project.description = 'Deck and stairs'
  const saved = editing.saveProject()
  const { fields, answer } = await nextRequest()
  answer()
  await saved
  expect([fields, project.description]).toEqual([{ description: 'Deck and stairs' }, 'Deck and stairs'])
})

test('a number typed while the new style of an invoice is being saved is kept', async () => {
  const { editing, project, records } = opened({ typeId: 1, isInvoice: true, template: { code: 'plain' } })
  records.invoice = { id: 7, name: '12', template: { code: 'plain' } }
  let answer = (_: object) => {}
  const update = vi.spyOn(invoiceService, 'updateInvoice').mockImplementation(() => new Promise((done) => { answer = done }))
  project.template = { code: 'boxed' }
  const saved = editing.saveProject()
  ;(await nextRequest()).answer()
  await vi.waitFor(() => expect(update).toHaveBeenCalledWith({ id: 7, template: { code: 'boxed' } }))
  project.name = '2031'
  answer({ id: 7, name: '12', template: { code: 'boxed' } })
  await saved
  expect(project.name).toBe('2031')
})

test('an invoice made from a replaced version gets its payment terms with the first save', async () => {
  const { editing, project, records } = opened({ typeId: 1, isInvoice: true })
  records.invoice = { id: 5, dueDays: 14 }
  const update = vi.spyOn(invoiceService, 'updateInvoice').mockResolvedValue({ id: 7, dueDays: 14 })
  project.description = 'Porch'
  const saved = editing.saveProject()
  ;(await nextRequest()).answer()
  await saved
  expect(update).toHaveBeenCalledWith({ id: 7, dueDays: 14 })
  records.invoice = { id: 5, dueDays: 14 }
  await editing.updateTerms({ dueDays: 30 })
  expect(update).toHaveBeenLastCalledWith({ id: 7, dueDays: 30 })
})

const design = (...answers: string[]) => ({ __type: 1, children: answers.map((value, index) => ({ id: index + 1, __type: 102, value })) })

test('a save sends only the answers given here, and a section that a colleague has added stays', async () => {
  const { editing, project, saved } = opened({ design: design('', ''), tax: { markup: 5 } })
  project.design!.children![0].value = 'Breaker is off'
  project.tax!.markup = 8
  saved.take(loadedDocument({ ...stored, design: design('', 'Duct is bent'), tax: { markup: 5, discount: 10 } }))
  editing.projectChanged()
  const request = await nextRequest()
  expect(Object.keys(request.fields)).toEqual(['design.1', 'tax.markup'])
  request.answer({ design: design('Breaker is off', 'Duct is bent', 'New'), tax: { markup: 8, discount: 10 } })
  await editing.saveAll()
  expect([project.design!.children!.map(({ value }) => value), project.tax]).toEqual([['Breaker is off', 'Duct is bent', 'New'], { markup: 8, discount: 10 }])
  expect(saved.isChanged()).toBe(false)
})

test('an answer that is typed right before the new status is sent stays', async () => {
  const { project, saved } = opened({ design: design('Roof') })
  project.design!.children![0].value = 'Roof and gutter'
  project.status = ProjectStatus.Sent
  const done = saved.save(['status'])
  ;(await nextRequest()).answer({ design: design('Roof') })
  await done
  expect([project.design!.children![0].value, saved.isChanged()]).toEqual(['Roof and gutter', true])
})

test('answers that the server returns don\'t count as changed here', async () => {
  const { editing, project, saved } = opened({ design: design('') })
  project.description = 'Porch'
  let done = editing.projectChanged()
  const request = await nextRequest()
  // The page loads the document during the save, and a colleague answers right after that.
  saved.take(loadedDocument({ ...stored, design: design('Breaker is on') }))
  request.answer({ design: design('Breaker is off') })
  await done
  expect([project.design!.children![0].value, saved.isChanged()]).toEqual(['Breaker is off', false])

  project.design!.children![0].value = 'Breaker is on'
  done = editing.projectChanged()
  // The server may return the fields in another order.
  ;(await nextRequest()).answer({ design: { __type: 1, children: [{ value: 'Breaker is on', __type: 102, id: 1 }] } })
  await done
  expect(saved.isChanged()).toBe(false)
})

test('a failed save keeps the typed text and can be repeated; a number that is already in use is undone', async () => {
  const { editing, project } = opened()
  project.description = 'Porch'
  editing.projectChanged()
  ;(await nextRequest()).refuse(500)
  await press(0)
  const again = await nextRequest()
  expect(again.fields).toEqual({ description: 'Porch' })
  again.answer()
  await editing.saveAll()

  Object.assign(project, { name: '11', description: 'Porch and stairs' })
  editing.updateProjectProps()
  ;(await nextRequest()).refuse(409)
  await press(0)
  expect(project).toMatchObject({ name: '12', description: 'Porch and stairs' })
})

test('changes of an estimate that a colleague has sent go into its next version, which keeps the colleague\'s lines, or are undone', async () => {
  const sent = { ...stored, isFrozen: true, status: ProjectStatus.Sent }
  vi.spyOn(shoppingListService, 'getShoppingItems').mockImplementation(async () => ({ ...sent }))
  const makeVersion = vi.spyOn(projectService, 'newProject').mockRejectedValueOnce({ status: -1 })
    .mockImplementation(async () => ({ ...sent, isFrozen: false, status: ProjectStatus.Draft }))
  const content = { id: 7, status: ProjectStatus.Sent }
  for (const [button, description, versions] of [[-1, 'Deck', []], [0, 'Porch', [content, content]]] as const) {
    const { editing, project } = opened()
    project.description = 'Porch'
    const done = editing.projectChanged()
    ;(await nextRequest()).refuse(400, 'document_sent')
    await press(button)
    if (versions.length) {
      // Without a connection, the user can try again.
      await press(0)
      const again = await nextRequest()
      expect(again.fields).toEqual({ description })
      again.answer()
    }
    await done
    expect([project.description, makeVersion.mock.calls.map(([content]) => content)]).toEqual([description, versions])
  }
})

test('notes and a line that come too late for a sent estimate wait for the same answer', async () => {
  vi.spyOn(shoppingListService, 'getShoppingItems').mockResolvedValue({ ...stored, isFrozen: true, status: ProjectStatus.Sent })
  vi.spyOn(projectService, 'newProject').mockResolvedValue({ ...stored, isFrozen: false })
  const { editing, project } = opened()
  project.description = 'Porch'
  const notes = editing.projectChanged()
  confirm({ msg: 'Delete?' })
  ;(await nextRequest()).refuse(400, 'document_sent')
  const line = editing.goOnInNextVersion()
  await new Promise((done) => setTimeout(done, 20))
  expect(project.isFrozen, 'the fields disappear while the user is busy').toBeFalsy()
  await press(-1)
  await press(0)
  const { fields, answer } = await nextRequest()
  answer()
  await notes
  expect([await line, fields]).toEqual([true, { description: 'Porch' }])
})

test('if a colleague has sent a request for bids, the page says why a change is undone', async () => {
  vi.spyOn(shoppingListService, 'getShoppingItems').mockResolvedValue({ ...stored, typeId: 40, isFrozen: true, status: ProjectStatus.BidRequested })
  const { editing, project } = opened({ typeId: 40 })
  project.description = 'Porch'
  editing.projectChanged()
  ;(await nextRequest()).refuse(400, 'document_sent')
  await press(0)
  await vi.waitFor(() => expect(project.description).toBe('Deck'))
})

test('if the client has accepted the estimate meanwhile, the user is asked before editing it', async () => {
  const makeVersion = vi.spyOn(projectService, 'newProject').mockImplementation(async (project, { seenStatus } = {}) => {
    if (seenStatus !== ProjectStatus.Accepted) throw { status: 409, data: { code: 'status_changed', status: ProjectStatus.Accepted } }
    return { ...project, isFrozen: false, status: ProjectStatus.Draft }
  })
  for (const [button, status, versions] of [[-1, ProjectStatus.Accepted, 1], [0, ProjectStatus.Draft, 2]] as const) {
    makeVersion.mockClear()
    const { editing, project } = opened({ isFrozen: true, status: ProjectStatus.Pending })
    const edited = editing.enableEdition(() => {})
    await press(button)
    expect([await edited, project.status, makeVersion.mock.calls.length]).toEqual([versions === 2, status, versions])
  }
})
