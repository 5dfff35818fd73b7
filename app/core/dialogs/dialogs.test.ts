// @vitest-environment jsdom
import { beforeEach, expect, test, vi } from 'vitest'
import { backStack } from '../navigation/backStack'
import { askDialog, dialogStack, showDialog, type DialogHandle } from './dialogs'
import { broadcast, raise } from '../events'
import { error } from './errors'
import { alert, confirm, endPopup, popup, readyForQuestion } from './messages'
import { pullDownRefresh } from '../navigation/pullDownRefresh'

const view = {}
beforeEach(() => { broadcast('close-all') })

test('dialogs close from the newest to the oldest, and pulling down refreshes only when all are closed', () => {
  pullDownRefresh.setEnabled(true)
  const closed: string[] = []
  for (const title of ['first', 'second', 'third']) showDialog(view, { title, onClosed: () => closed.push(title) })
  backStack.goBack()
  expect([closed, pullDownRefresh.isEnabled()]).toEqual([['third'], false])
  broadcast('close-all')
  expect([closed, dialogStack.dialogs.length, pullDownRefresh.isEnabled(), backStack.any()]).toEqual([['third', 'second', 'first'], 0, true, false])
})

test('a dialog with unsaved work may refuse to close', () => {
  const dialog = showDialog(view, {})
  dialog.canClose = () => false
  dialog.close()
  backStack.goBack()
  expect(dialogStack.dialogs).toHaveLength(1)
  dialog.closeModal()
  expect(dialogStack.dialogs).toHaveLength(0)
})

test('a dialog returns the answer of its view, or undefined if the user closes it', async () => {
  const ask = () => askDialog<number>(view, { title: 'How many?' })
  const [answered, closed] = [ask(), ask()]
  const tell = (dialog: DialogHandle) => (dialog.request.props as { onAnswer: (answer: number) => void }).onAnswer(3)
  backStack.goBack()
  tell(dialogStack.dialogs[0])
  expect([await answered, await closed, dialogStack.dialogs.length]).toEqual([3, undefined, 0])
})

test('a question returns the pressed button; a step back or another message counts as "no"', async () => {
  const yes = vi.fn()
  const asked = confirm({ msg: 'Leave?', yes })
  endPopup(popup.shown!.buttons[0].act)
  expect([await asked, yes.mock.calls.length]).toEqual([true, 1])
  const again = confirm({ msg: 'Leave?' })
  backStack.goBack()
  expect([await again, popup.shown]).toEqual([false, undefined])
  const replaced = confirm({ msg: 'Leave?', yes, no: yes })
  alert({ msg: 'The connection is lost' })
  expect([await replaced, yes.mock.calls.length]).toEqual([false, 1])
})

test('status 401 shows no error message; another failure offers to try again', async () => {
  vi.useFakeTimers()
  error({ res: { status: 401 } })
  await vi.runAllTimersAsync()
  expect(popup.shown).toBeUndefined()
  const onRetry = vi.fn()
  error({ res: { status: 500, data: { errorMsg: 'The disk is full' } }, onRetry })
  await vi.runAllTimersAsync()
  expect(popup.shown!.msg).toBe('The disk is full')
  endPopup(popup.shown!.buttons[0].act)
  expect(onRetry).toHaveBeenCalledOnce()
  vi.useRealTimers()
})

test('an error message waits until the user pauses typing and has answered a question, but replaces the message before it', async () => {
  vi.useFakeTimers()
  const field = document.body.appendChild(document.createElement('input'))
  field.focus()
  const retries: string[] = []
  for (const msg of ['The disk is full', 'Unable to reach the server']) error({ msg, onRetry: () => retries.push(msg) })
  await vi.advanceTimersByTimeAsync(900)
  expect(popup.shown, 'before the first key').toBeUndefined()
  field.dispatchEvent(new Event('input', { bubbles: true }))
  await vi.advanceTimersByTimeAsync(900)
  expect(popup.shown, 'while typing').toBeUndefined()
  const asked = confirm({ msg: 'Delete?' })
  await vi.advanceTimersByTimeAsync(5000)
  endPopup(popup.shown!.buttons[0].act)
  expect(await asked).toBe(true)
  await vi.advanceTimersByTimeAsync(300)
  expect(popup.shown!.msg).toBe('The disk is full<br><br>Unable to reach the server')
  endPopup(popup.shown!.buttons[0].act)
  expect(retries).toHaveLength(2)

  field.dispatchEvent(new Event('input', { bubbles: true }))
  document.body.click()
  for (const msg of ['Not saved', 'Not sent']) {
    error({ msg })
    await vi.advanceTimersByTimeAsync(0)
    expect(popup.shown!.msg, 'after a click on a button').toBe(msg)
  }
  vi.useRealTimers()
})

test('if other failures replace a message before the user has answered, "Retry" repeats each action once', async () => {
  vi.useFakeTimers()
  const done: string[] = []
  const [answer, status] = ['Answer not saved', 'Status not saved']
    .map((msg) => ({ msg, onRetry: () => done.push(msg), onGiveUp: () => done.push('given up') }))
  for (const failure of [answer, status, answer]) {
    error(failure)
    await vi.advanceTimersByTimeAsync(1000)
  }
  endPopup(popup.shown!.buttons[0].act)
  await vi.advanceTimersByTimeAsync(0)
  expect(done).toEqual(['Answer not saved', 'Status not saved'])
  vi.useRealTimers()
})

test('a question that no click has caused waits until the user has answered a message about a failure', async () => {
  vi.useFakeTimers()
  const done: string[] = []
  error({ msg: 'Status not saved', onRetry: () => done.push('retried'), onGiveUp: () => done.push('given up') })
  await vi.advanceTimersByTimeAsync(0)
  readyForQuestion().then(() => confirm({ msg: 'Edit the next version?' }))
  await vi.advanceTimersByTimeAsync(5000)
  endPopup(popup.shown!.buttons[0].act)
  await vi.advanceTimersByTimeAsync(200)
  expect([done, popup.shown!.msg]).toEqual([['retried'], 'Edit the next version?'])
  vi.useRealTimers()
})

test('a refused request with a message of its own shows only that one', async () => {
  vi.useFakeTimers()
  raise('forbidden')
  error({ msg: 'You no longer work for this business.' })
  await vi.advanceTimersByTimeAsync(1000)
  expect(popup.shown!.msg).toBe('You no longer work for this business.')
  vi.useRealTimers()
})

test.each(['alert', 'confirm', 'confirm-delete', 'error', 'forbidden', 'simple-input'])('the server can send the event "%s" without data', async (name) => {
  vi.useFakeTimers()
  raise(name)
  await vi.runAllTimersAsync()
  expect(popup.shown).toBeDefined()
  vi.useRealTimers()
})
