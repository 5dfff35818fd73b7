/*
 * Runs the chat controller against a small server in memory: `stored` holds its messages,
 * `getMessages` returns copies of them, and the replaced `postMessage` of a test adds to them,
 * fails or keeps the sender waiting. The user is 7 and the colleague 3. Time is faked, so reloads,
 * delays and late responses happen only when a test advances the clock. Each test starts with a
 * fresh page, but may open several controllers on it, as if the chat were closed and opened again.
 */
import { afterEach, beforeEach, expect, test, vi } from 'vitest'
import { effectScope } from 'vue'
import type { ChatMessage } from '../../model/chat'
import { confirm, endPopup, popup } from '../core/dialogs/messages'
import { http } from '../core/http/http'
import { freshPage } from '../core/pageState'
import { chatController } from './chatController'
import { chatMessages, chatService, noteMessages } from './chatService'

vi.mock('../core/http/userId', () => ({ fetchUserId: async () => '7' }))

let stored: ChatMessage[]
const note = (msg: string, userId: number) =>
  ({ id: stored.length + 1, msg, userId, receiverUserId: userId === 7 ? 3 : 7, createdOn: '2026-10-14', readOn: null })

beforeEach(() => {
  vi.clearAllMocks()
  vi.useFakeTimers()
  freshPage()
  stored = []
  stored.push(note('Can you come on Monday?', 3), note('Yes.', 7))
  // Copies, as from a real response: what the controller changes in its items must not reach the
  // server's list.
  vi.spyOn(chatMessages, 'getMessages').mockImplementation(async () => ({ msgs: structuredClone(stored) }))
  vi.spyOn(chatMessages, 'markAsReadOn').mockResolvedValue()
})
afterEach(() => vi.useRealTimers())

/**
 * The controller needs an effect scope for its cleanup. A test that closes the chat passes its own
 * scope and stops it.
 */
const open = (options = {}, scope = effectScope()) => scope.run(() => chatController({ userId: 3, ...options }))!

test('messages of others are marked as read once, after two seconds, but not while the page is in the background; own messages never', async () => {
  vi.stubGlobal('document', { hidden: true })
  const view = open()
  await vi.advanceTimersByTimeAsync(20_000)
  expect(chatMessages.markAsReadOn).not.toHaveBeenCalled()
  vi.unstubAllGlobals()
  // The two seconds begin only now that the page isn't hidden: nothing is marked after 1.9
  // seconds, but the colleague's message is after 2.1.
  await vi.advanceTimersByTimeAsync(1900)
  expect(chatMessages.markAsReadOn).not.toHaveBeenCalled()
  await vi.advanceTimersByTimeAsync(200)
  expect(view.items.map(({ readOn }) => !!readOn)).toEqual([true, false])
  // The replaced `markAsReadOn` doesn't change the stored message, so the test does. The reloads
  // of the next 20 seconds must not mark it again.
  stored[0].readOn = '2026-10-15'
  await vi.advanceTimersByTimeAsync(20_000)
  expect(vi.mocked(chatMessages.markAsReadOn).mock.calls).toEqual([[3, { channelId: undefined, lastId: 1 }]])
})

test('reloading the latest messages keeps earlier ones, and updates messages that were read meanwhile', async () => {
  stored = []
  for (let n = 0; n < 120; n++) stored.push({ ...note(`${n}`, 7), readOn: n < 60 ? '2026-10-14' : null })
  const asked: number[] = []
  vi.mocked(chatMessages.getMessages).mockImplementation(async ({ take = 0 }: { take?: number }) => {
    asked.push(take)
    return { msgs: structuredClone(stored.slice(-take)) }
  })
  const view = open()
  await vi.advanceTimersByTimeAsync(0)
  await view.thread.more()
  expect([view.items.length, view.thread.hasMore]).toEqual([100, true])
  // On the server, all 120 messages are now read, and only the new one isn't. The 60 that were
  // unread when loaded have to follow.
  for (const message of stored) message.readOn = '2026-10-15'
  stored.push(note('last', 3))
  await vi.advanceTimersByTimeAsync(5000)
  await vi.advanceTimersByTimeAsync(5000)
  expect([view.items.length, view.items.at(-1)?.msg, view.items.filter(({ readOn }) => !readOn).length]).toEqual([110, 'last', 1])
  // The third request gets the last 110 of 121 messages. The fourth asks for only 50, and the 110
  // shown must all remain.
  expect(asked).toEqual([50, 100, 110, 50])
})

test('a message is shown at once; if sending fails, it returns to the input, and a retry has the same request key', async () => {
  const post = vi.spyOn(chatMessages, 'postMessage').mockRejectedValueOnce({ status: -1 }).mockImplementation(async (body) => {
    stored.push(note((body as ChatMessage).msg!, 7))
  })
  let view = open()
  await vi.advanceTimersByTimeAsync(0)
  Object.assign(view.message, { msg: 'With the saw.', uploadGroupId: 5, images: [{ imageId: 1 }] })
  const sent = view.message.send()
  // Checked before the response is awaited: the text has already moved from the input to the list.
  expect([view.items.at(-1)?.msg, view.message.msg]).toEqual(['With the saw.', ''])
  // Another popup is open when sending fails. The text must not return to the input behind it, but
  // only once it is closed.
  confirm({ msg: 'Delete?' })
  await sent
  await vi.advanceTimersByTimeAsync(0)
  expect(view.message.msg, 'while the user is busy').toBe('')
  endPopup()
  await vi.advanceTimersByTimeAsync(200)
  expect([view.items.length, view.message.msg, view.message.images.length, !!popup.shown]).toEqual([2, 'With the saw.', 1, true])
  view = open()
  expect(view.message.images, 'also after a reload').toHaveLength(1)

  await view.message.send()
  expect(view.items.map(({ msg }) => msg)).toEqual(['Can you come on Monday?', 'Yes.', 'With the saw.'])
  // The first call failed and the second was its retry. An equal key lets the server recognize a
  // message that had arrived after all.
  const [first, second] = post.mock.calls.map(([, requestKey]) => requestKey)
  expect(second).toBe(first)
  // The same text, but typed again after the first one arrived: this is a new message and needs a
  // new key.
  view.message.msg = 'With the saw.'
  await view.message.send()
  expect(post.mock.lastCall![1]).not.toBe(first)

  // Messages are sent one after the other, so that they arrive in this order.
  const texts = () => post.mock.calls.slice(3).map(([body]) => (body as ChatMessage).msg)
  let arrive = () => {}
  post.mockReturnValueOnce(new Promise<void>((done) => { arrive = done }))
  // Each message comes from a controller of its own, so the order must hold for the whole chat and
  // not just within one view.
  for (const msg of ['First', 'Second']) {
    const { message } = open()
    message.msg = msg
    message.send()
  }
  await vi.advanceTimersByTimeAsync(0)
  expect(texts()).toEqual(['First'])
  arrive()
  await vi.advanceTimersByTimeAsync(0)
  expect(texts()).toEqual(['First', 'Second'])

  // Without a connection, all come back into the field, one after the other, with their pictures.
  post.mockRejectedValueOnce({ status: -1 }).mockRejectedValueOnce({ status: -1 })
  for (const [index, msg] of ['Third', 'Fourth'].entries()) {
    Object.assign(view.message, { msg, uploadGroupId: index + 6 })
    view.message.send()
  }
  // The user is already typing when both failures come back. The failed messages go first, and
  // each `send` makes room for the next: "Third" with group 6, "Fourth" with 7, then "Fifth"
  // without pictures.
  view.message.msg = 'Fifth'
  await vi.advanceTimersByTimeAsync(0)
  for (const expected of [['Third', 6], ['Fourth', 7], ['Fifth', null]]) {
    expect([view.message.msg, view.message.uploadGroupId]).toEqual(expected)
    await view.message.send()
  }

  // With the key of the first "OK", the server would take the last one for a repetition.
  post.mockRejectedValueOnce({ status: -1 })
  // The first "OK" fails and returns to the input, where "Thanks" replaces it. Its key must not
  // come back when the same text is typed later.
  for (const msg of ['OK', 'Thanks', 'OK']) {
    view.message.msg = msg
    await view.message.send()
  }
  expect(new Set(post.mock.calls.slice(-3).map(([, requestKey]) => requestKey)).size).toBe(3)
})

test('a message without a response is sent once more, with the same key; a refused one is not', async () => {
  const send = vi.spyOn(http, 'send').mockRejectedValueOnce({ status: -1 }).mockRejectedValue({ status: 400 })
  await expect(noteMessages.postMessage({ msg: 'OK' }, 'key')).rejects.toEqual({ status: 400 })
  // Exactly two requests: the lost one and its repetition, which is refused with 400 and ends the
  // attempts.
  expect(send.mock.calls.map(([{ query }]) => query)).toEqual(Array(2).fill({ requestKey: 'key' }))
})

test('no message is lost if its chat or the whole page is closed while it is being sent', async () => {
  let lose = (_: unknown) => {}
  const post = vi.spyOn(chatMessages, 'postMessage').mockImplementation(() => new Promise((_, fail) => { lose = fail }))
  const send = (msg: string) => {
    const { message } = open()
    message.msg = msg
    message.send()
    return vi.advanceTimersByTimeAsync(0)
  }
  await send('Ten minutes late.')
  // A second controller of the same chat, opened while the request is pending. When that fails,
  // the text has to appear in this one, though another sent it.
  const { message, items } = open()
  expect([message.msg, items.at(-1)?.msg], 'the message is still being sent').toEqual(['', 'Ten minutes late.'])
  lose({ status: -1 })
  await vi.advanceTimersByTimeAsync(0)
  expect(message.msg).toBe('Ten minutes late.')

  await send('On my way.')
  // Acts as a reload of the page while the request has no answer. Since the message may have
  // arrived, it must be found with its old key.
  freshPage()
  const { message: found } = open()
  expect(found.msg).toBe('On my way.')
  found.send()
  await vi.advanceTimersByTimeAsync(0)
  const [first, second] = post.mock.calls.slice(-2).map(([, requestKey]) => requestKey)
  expect(second).toBe(first)
})

test('a message that has arrived stays visible if its chat was opened again meanwhile', async () => {
  vi.spyOn(chatMessages, 'postMessage').mockImplementation(async ({ msg }: ChatMessage) => {
    await new Promise((done) => { setTimeout(done, 1000) })
    stored.push(note(msg!, 7))
  })
  const closed = effectScope()
  const { message } = open({}, closed)
  message.msg = 'On my way.'
  message.send()
  closed.stop()
  const view = open()
  // Looks before, at and after the arrival at one second. The message must be there exactly once
  // each time: neither missing between sending and reloading, nor doubled by the stored copy.
  for (let time = 0; time < 2000; time += 500) {
    await vi.advanceTimersByTimeAsync(500)
    expect(view.items.map(({ msg }) => msg)).toEqual(['Can you come on Monday?', 'Yes.', 'On my way.'])
  }
})

test('the channel of a client is created before messages can be written', async () => {
  const create = vi.spyOn(chatService, 'createChannel').mockRejectedValueOnce({ status: 500 }).mockResolvedValue({ channelId: 9, channelName: 'Client: Roy' })
  const view = open({ userId: undefined, clientId: 4, channelName: 'Client: Roy' })
  // Longer than the five seconds between reloads. Without a channel, no messages may be requested;
  // only `start` tries again to create it.
  await vi.advanceTimersByTimeAsync(6000)
  expect(view.ready).toBe(false)
  expect(chatMessages.getMessages).not.toHaveBeenCalled()
  await view.start()
  await vi.advanceTimersByTimeAsync(0)
  expect([view.ready, create.mock.lastCall, vi.mocked(chatMessages.getMessages).mock.lastCall]).toEqual([
    true, [{ name: 'Client: Roy', clientId: 4, projectId: undefined }], [expect.objectContaining({ channelId: 9 })],
  ])
})

test('a closed chat marks no messages as read, even if responses arrive late', async () => {
  const late = <T>(answer: T) => () => new Promise<T>((done) => { setTimeout(() => done(answer), 3000) })
  vi.spyOn(chatMessages, 'postMessage').mockImplementation(late(undefined))
  vi.spyOn(chatService, 'createChannel').mockImplementation(late({ channelId: 9, channelName: '' }))
  const scope = effectScope()
  // Two chats share the scope: one waits for its channel, the other for its message. Both answers
  // take three seconds and so come after the scope has stopped.
  open({ userId: undefined, clientId: 4 }, scope)
  const view = open({}, scope)
  view.message.msg = 'Bye.'
  view.message.send()
  scope.stop()
  await vi.advanceTimersByTimeAsync(20_000)
  // No timer may be left either, or a closed chat would go on reloading.
  expect([vi.mocked(chatMessages.markAsReadOn).mock.calls, vi.getTimerCount()]).toEqual([[], 0])
})
