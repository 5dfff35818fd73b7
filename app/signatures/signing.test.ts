import { beforeEach, expect, onTestFinished, test, vi } from 'vitest'
import { effectScope } from 'vue'
import type { Project } from '../../model/documents/project'
import { ProjectStatus as Status } from '../../model/documents/projectStatus'
import { ProjectType } from '../../model/documents/projectType'
import * as errors from '../core/dialogs/errors'
import * as messages from '../core/dialogs/messages'
import { broadcast, on } from '../core/events'
import { signCaptureViewer } from './signCaptureViewer'
import { signing, type SigningBase } from './signing'

let retry: (() => void) | undefined
vi.spyOn(errors, 'showError').mockImplementation((_failure, options) => { retry = options?.retry })
const confirm = vi.spyOn(messages, 'confirm').mockResolvedValue(true)
const save = vi.fn()
const show = vi.spyOn(signCaptureViewer, 'show').mockImplementation((_signature, _name, control, onSave) => {
  control.save = save
  const dialog = { closeModal() {} } as never
  onSave(dialog)
  return dialog
})

function screen(project: Project) {
  const called: string[] = []
  const base = {
    async freeze() { called.push('freeze'); Object.assign(project, { isFrozen: true, status: Status.Sent }) },
    takeSignature: ({ type, imageId, scrubId }: { type: string, imageId: number, scrubId: number }) => called.push(`${type} ${imageId} ${scrubId}`),
    acceptEstimate: () => called.push('accept'), isReadOnly: () => false, updateEventLog() {}, projectChanged() {}, wait: null, whenSeen: (step: () => unknown) => step(),
  } as unknown as SigningBase
  const scope = effectScope()
  scope.run(() => signing({ base, project }))
  onTestFinished(() => scope.stop())
  return { called, sign: (event: 'sign-client' | 'sign-contractor') => broadcast(event, { callback: () => called.push('callback') }) }
}

beforeEach(() => {
  vi.clearAllMocks()
  save.mockResolvedValue({ id: 5, refId: 4, type: 'scrub-client' })
})

const own = { id: 7, ownedSameTeam: true, signRequired: true }
const { Estimate, Invoice } = ProjectType
test.each<[string, Project, 'sign-client' | 'sign-contractor', number, string[]]>([
  ['a draft is frozen first, after two questions', { ...own, typeId: Estimate, status: Status.Draft }, 'sign-client', 2,
    ['freeze', 'scrub-client 4 5', 'accept', 'callback']],
  ['a paid estimate keeps its status', { ...own, typeId: Estimate, status: Status.Paid, isFrozen: true }, 'sign-client', 0, ['scrub-client 4 5', 'callback']],
  ['invoices are not accepted', { ...own, typeId: Invoice, status: Status.Viewed, isFrozen: true }, 'sign-client', 0, ['scrub-client 4 5', 'callback']],
  ['a client signs once', { ...own, typeId: Estimate, status: Status.Sent, isFrozen: true, signClient: { scrubId: 1 } }, 'sign-client', 0, []],
  ['a declined estimate cannot be signed', { ...own, typeId: Estimate, status: Status.Declined }, 'sign-contractor', 0, []],
  ['nobody signs for another business', { ...own, ownedSameTeam: false, status: Status.Sent }, 'sign-contractor', 0, []],
  ['the business signs its draft', { ...own, status: Status.Draft }, 'sign-contractor', 0, ['scrub-contractor 4 5', 'callback']],
])('%s', async (_, project, event, questions, expected) => {
  const { called, sign } = screen(project)
  sign(event)
  await vi.waitFor(() => expect(called).toEqual(expected))
  expect(confirm).toHaveBeenCalledTimes(questions)
})

test('if the business has edited the estimate meanwhile, the page is loaded again instead of sending the signature again', async () => {
  retry = undefined
  save.mockRejectedValueOnce({ status: 400, data: { code: 'document_sent' } })
  const refreshed = vi.fn()
  onTestFinished(on('refresh', refreshed))
  const { called, sign } = screen({ ...own, typeId: Estimate, status: Status.Sent, isFrozen: true })
  sign('sign-client')
  await vi.waitFor(() => expect(refreshed).toHaveBeenCalled())
  expect([retry, called]).toEqual([undefined, []])
})

test('if a signature could not be saved, an error is shown, and the same signature can be sent again', async () => {
  save.mockRejectedValueOnce({ status: -1 })
  const { called, sign } = screen({ ...own, typeId: Estimate, status: Status.Sent, isFrozen: true })
  sign('sign-client')
  await vi.waitFor(() => expect(retry).toBeDefined())
  expect(called).toEqual([])
  retry!()
  await vi.waitFor(() => expect(called).toEqual(['scrub-client 4 5', 'accept', 'callback']))
  expect(show).toHaveBeenCalledOnce()
})
