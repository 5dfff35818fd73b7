// @vitest-environment jsdom
import { beforeEach, expect, test, vi } from 'vitest'
import type { Attachment } from '../../model/attachment'
import { nativeBridge, type NativeUpload } from '../core/device/nativeBridge'
import * as errors from '../core/dialogs/errors'
import * as permissionsError from '../core/dialogs/permissionsError'
import { isWaiting } from '../core/dialogs/waits'
import { broadcast, on } from '../core/events'
import { http, type ApiResponse, type Request } from '../core/http/http'
import { serverUrls } from '../core/http/serverUrls'
import { attachmentsControl, typedComments } from './attachmentsControl'
import { sendFiles, sendFromPhone } from './upload'

let retry: (() => void) | undefined
const showError = vi.spyOn(errors, 'showError').mockImplementation((_failure, options) => { retry = options?.retry })
const post = vi.spyOn(http, 'post')
const lost = { status: -1 }
const address = 'https://bildora.example/vostrand/m/v2/upload/photo?convert=1'

beforeEach(() => { vi.clearAllMocks() })

test('many files are sent in several requests; a retry repeats the one that failed, with the same upload key', async () => {
  const owner = { type: 'form', id: 'a b', refId: 5, images: [] as Attachment[] }
  const added = vi.fn()
  const { files } = attachmentsControl(owner, { added })
  const many = Array.from({ length: 20 }, () => new File(['0'], 'roof.jpg'))
  const chosen = [...many, new File(['1'], 'wall.jpg'), new File(['2'], 'plan.pdf')]
  const send = vi.spyOn(http, 'send').mockResolvedValueOnce({ data: { id: 9 } } as ApiResponse).mockRejectedValueOnce(lost)
  const sending = sendFiles(chosen, files)
  await vi.waitFor(() => expect(showError).toHaveBeenCalled())
  expect([owner.images, isWaiting()]).toMatchObject([[{ imageId: 9 }], false])

  const uploads = [{ id: 1, fileName: 'wall.jpg', ext: '.jpg' }, { id: 2, fileName: 'plan.pdf', ext: '.pdf' }]
  send.mockResolvedValueOnce({ data: { ...uploads[0], uploads } } as ApiResponse)
  retry!()
  await sending
  const sent = send.mock.calls.map(([request]) => request as Request & { body: FormData })
  const [{ query: former }, { url, query, body: first }, { query: again, body: second }] = sent
  expect(query).not.toEqual(former)
  expect([url, query]).toEqual(['upload/form', { parentId: 'a b', refId: '5', convert: '0', uploadKey: expect.any(String) }])
  expect(again).toEqual(query)
  expect([...second]).toEqual([...first])
  expect([...first.keys()]).toEqual(['comment', 'file[0]', 'file[1]'])
  expect(owner.images.slice(1)).toMatchObject([{ imageId: 1, projectId: 'a b', refId: 5, type: 'form' }, { imageId: 2, ext: '.pdf' }])
  expect(added.mock.calls).toEqual([[9], [1]])
})

test('photos of the gallery are added one by one; a retry continues with the photo that failed', async () => {
  let owner = { type: 'project', id: 7, images: [] as Attachment[] }
  const linked = vi.fn()
  post.mockResolvedValueOnce({ id: 11 }).mockRejectedValueOnce(lost)
  await attachmentsControl(() => owner).link([1, 2, 3], linked)
  expect([owner.images, linked.mock.calls.length]).toMatchObject([[{ imageId: 11 }], 1])
  const canClose = () => dispatchEvent(new Event('beforeunload', { cancelable: true }))
  // The page loads the record again while the second photo is being added.
  post.mockImplementationOnce(async () => {
    expect(canClose()).toBe(false)
    owner = { ...owner, images: [{ imageId: 11 }, { imageId: 12 }] }
    return { id: 12 }
  }).mockResolvedValueOnce({ id: 13 })
  await retry!()
  expect([owner.images, canClose()]).toMatchObject([[{ imageId: 11 }, { imageId: 12 }, { imageId: 13 }], true])
  const sent = post.mock.calls.map(([, , query]) => query)
  expect(sent).toMatchObject([1, 2, 2, 3].map((sourceUploadId) => ({ refId: 7, sourceUploadId, convert: 1 })))
})

test('a picture is turned only once if the response is lost and the user tries again', async () => {
  const put = vi.spyOn(http, 'put').mockRejectedValueOnce(lost).mockResolvedValue(undefined)
  const control = attachmentsControl({ type: 'project', id: 7, images: [{ imageId: 1 }] })
  for (const _again of [1, 2, 3]) await control.turn({ imageId: 1 })
  const keys = put.mock.calls.map(([, , query]) => (query as { requestKey: string }).requestKey)
  expect([keys[1] === keys[0], keys[2] === keys[1]]).toEqual([true, false])
})

test('the text that is typed while a comment is being saved stays, also if the list is loaded again before a retry', async () => {
  let image = { imageId: 1, comment: '' }
  const type = (comment: string) => { image.comment = typedComments[1] = comment }
  const put = vi.spyOn(http, 'put').mockImplementationOnce(async () => type('Leak in the roof')).mockResolvedValueOnce(undefined)
  const control = attachmentsControl(() => ({ type: 'project', id: 7, images: [image] }))
  type('Leak')
  await control.saveComment(image)
  expect(image.comment).toBe('Leak in the roof')

  put.mockRejectedValueOnce(lost).mockResolvedValueOnce(undefined)
  const saving = control.saveComment(image)
  await vi.waitFor(() => expect(showError).toHaveBeenCalled())
  image = { imageId: 1, comment: '' }
  type('Leak in the roof, north side')
  retry!()
  await saving
  expect([image.comment, put.mock.lastCall![1]]).toEqual(['Leak in the roof, north side', { comment: 'Leak in the roof, north side' }])
})

test('a newer comment stays if an older request arrives last, for example from a dialog that was closed meanwhile', async () => {
  const image = { imageId: 2, comment: '' }
  const control = attachmentsControl({ type: 'project', id: 7, images: [image] })
  let stored: unknown
  const store = (changes: unknown) => { stored = changes }
  let arrive = () => {}
  const put = vi.spyOn(http, 'put').mockImplementation(async (_url, changes) => store(changes))
  put.mockImplementationOnce((_url, changes) => new Promise((done) => { arrive = () => done(store(changes)) }))
  typedComments[2] = 'Leak'
  const first = control.saveComment(image)
  await vi.waitFor(() => expect(put).toHaveBeenCalled())
  typedComments[2] = 'Repaired'
  await control.saveComment(image)
  arrive()
  await first
  expect(stored).toEqual({ comment: 'Repaired' })
})

test('a comment typed without a connection is saved once the connection is back, also if its dialog was closed', async () => {
  const put = vi.spyOn(http, 'put').mockRejectedValueOnce(lost).mockResolvedValue(undefined)
  showError.mockImplementationOnce((_failure, options) => options!.giveUp!())
  typedComments[3] = 'Leak'
  const beforeChange = vi.fn()
  let owner = { type: 'project', id: 7, images: [{ imageId: 3 }] }
  const control = attachmentsControl(() => owner, { beforeChange })
  await expect(control.saveComment({ imageId: 3 })).rejects.toBe(lost)
  owner = { type: 'project', id: 8, images: [] }
  for (const _again of [1, 2]) {
    broadcast('back-online')
    await vi.waitFor(() => expect(put).toHaveBeenCalledTimes(2))
  }
  expect(put.mock.lastCall!.slice(1)).toEqual([{ comment: 'Leak' }, { projectId: 7 }])
  expect(beforeChange, 'asks whether to edit a sent document').toHaveBeenCalledTimes(1)
})

test('photos for a question without pictures go into one upload group, that of the first photo', async () => {
  let refId: number | undefined
  post.mockResolvedValueOnce({ id: 11 }).mockResolvedValueOnce({ id: 12 })
  await attachmentsControl(() => ({ type: 'form', id: 7, refId, images: [] }), { added: (id) => { refId ??= id } }).link([1, 2])
  expect(post.mock.calls.map(([, , query]) => query)).toMatchObject([{ refId: 7 }, { parentId: 7, refId: 11 }])
})

test('a frozen document is copied before it changes, and the change goes to the copy', async () => {
  const remove = vi.spyOn(http, 'delete').mockResolvedValue(undefined)
  const owner = { type: 'project', id: 7, images: [{ imageId: 1 }, { imageId: 2 }] }
  const copy = { type: 'project', id: 8, images: [{ imageId: 21 }, { imageId: 22 }] }
  const beforeChange = vi.fn().mockResolvedValueOnce(false).mockResolvedValueOnce(copy)
  const control = attachmentsControl(owner, { beforeChange })
  await control.delete(owner.images[1])
  expect(remove).not.toHaveBeenCalled()
  await control.delete(owner.images[1])
  expect(remove.mock.calls[0][0]).toBe('upload/22')
  expect(owner).toMatchObject({ id: 8, images: [{ imageId: 21 }] })

  const edited = vi.fn()
  on('show-image-edit', edited)
  // The page loads the record again, which has the new drawing already.
  post.mockImplementationOnce(async () => {
    owner.images = [...owner.images, { imageId: 30 }]
    return { id: 31, refId: 30, type: 'scrub' }
  })
  await control.onNew()
  expect(post.mock.calls[0].slice(0, 2)).toMatchObject(['scrub', { projectId: 8, type: 'scrub', lines: [] }])
  expect(edited.mock.calls[0][0]).toMatchObject({ imageId: 30, scrubId: 31 })
  expect(owner.images).toHaveLength(2)
})

test.each<[string, boolean, Partial<NativeUpload>, string[]]>([
  ['a refused permission is shown', false, {}, ['refused']],
  ['an uploaded picture is added', true, { code: 200, data: { id: 3 } }, [address, 'done']],
  ['no message appears if the user chooses nothing', true, { code: 404 }, [address]],
  ['a failed upload is shown', true, { code: 500 }, [address, 'shown']],
])('%s', async (_, isGranted, answer, expected) => {
  const heard: string[] = []
  vi.spyOn(permissionsError, 'handlePermissionsError').mockImplementation(() => { heard.push('refused') })
  showError.mockImplementation(() => { heard.push('shown') })
  vi.spyOn(nativeBridge, 'checkPermissions').mockImplementation((_permissions, tell) => tell(isGranted))
  vi.spyOn(serverUrls, 'apiUrlWithDomain').mockReturnValue('https://bildora.example/vostrand/m/v2/')
  vi.spyOn(http, 'get').mockResolvedValue('guest')
  vi.spyOn(nativeBridge, 'takeAPicture').mockImplementation((url, uploaded) => {
    heard.push(url)
    uploaded(answer as NativeUpload)
  })
  sendFromPhone('takeAPicture', { url: () => 'upload/photo?convert=1', done: () => heard.push('done') })
  await vi.waitFor(() => expect([heard, isWaiting()]).toEqual([expected, false]))
})
