import { expect, test, vi } from 'vitest'
import { ProjectStatus } from '../../model/documents/projectStatus'
import { ElementType } from '../../model/forms/elementType'
import { endPopup } from '../core/dialogs/messages'
import { http } from '../core/http/http'
import { sendRequest } from './sendRequest'

test('retrying a failed request for proposals uses the records that exist already, with the newest answers', async () => {
  vi.spyOn(console, 'error').mockImplementation(() => {})
  const made: string[] = []
  let isDown = true
  const answer = async (name: string) => {
    made.push(name)
    if (name === 'request' && isDown) throw { status: 500, data: { errorMsg: 'Down' } }
    return { id: 7, element: { id: 3 }, elementId: 3 }
  }
  vi.spyOn(http, 'get').mockResolvedValue('5')
  vi.spyOn(http, 'post').mockImplementation((url, _, query) => {
    const { elementId } = { elementId: undefined, ...query }
    return answer(elementId ? `${url} again ${elementId}` : url) as never
  })
  vi.spyOn(http, 'send').mockImplementation(async ({ url }) => ({ data: await answer(url) }) as never)

  const project = { id: 9, name: 'Deck', design: { __type: ElementType.Form, name: 'Deck' } }
  expect(await sendRequest({ businessId: 4, project })).toBe(false)
  isDown = false
  const sent = vi.fn()
  sendRequest({ businessId: 4, project }).then(sent)
  await vi.waitFor(() => {
    endPopup()
    expect(sent).toBeCalledWith(true)
  })
  expect(made).toEqual(['client', 'project', 'projectmerge/7', 'project/7', 'request', 'projectmerge/7 again 3', 'project/7', 'request'])
})

test('a request whose response was lost is sent again only if its answers have changed', async () => {
  const sendings: unknown[] = []
  vi.spyOn(http, 'get').mockImplementation(async (url) => (url.startsWith('project/') ? { status: ProjectStatus.BidRequested } : '5'))
  vi.spyOn(http, 'post').mockImplementation(async (url) => {
    if (url === 'request' && sendings.push(url) !== 2) throw { data: {} }
    return { id: 7, element: { id: 3 }, elementId: 3 }
  })
  vi.spyOn(http, 'send').mockResolvedValue({ data: {} } as never)
  const project = { id: 9, name: 'Deck', design: { __type: ElementType.Form, name: 'Deck', value: '' } }
  const press = async () => {
    const sent = vi.fn()
    sendRequest({ businessId: 4, project }).then(sent)
    await vi.waitFor(() => {
      endPopup()
      expect(sent).toBeCalled()
    })
    return sent.mock.calls[0][0]
  }
  expect([await press(), await press(), sendings.length]).toEqual([false, true, 1])
  sendings.length = 0
  await press()
  project.design.value = 'Cedar'
  expect([await press(), sendings.length]).toEqual([true, 2])
})
