// @vitest-environment jsdom
import { beforeEach, expect, test, vi } from 'vitest'
import { isWaiting, manualClose, onReady, waitStart, underWait, waits } from './waits'

beforeEach(() => { vi.useFakeTimers() })

test('the page counts as done on the turn after the last wait, unless a new one began at once', () => {
  const [first, second] = [waitStart(), waitStart()]
  first()
  first()
  expect([window.status, isWaiting()]).toEqual(['0', true])
  second()
  const third = waitStart()
  vi.runAllTimers()
  expect(window.status).toBe('0')
  third()
  vi.runAllTimers()
  expect([window.status, isWaiting()]).toEqual(['1', false])
})

test('a short wait never shows its delayed message, nor that of a wait before it', () => {
  const stop = waitStart({ message: 'Sending', minimumDelaySec: 1 })
  vi.advanceTimersByTime(500)
  stop()
  vi.runAllTimers()
  expect(waits).toMatchObject({ running: 0, message: '' })

  waitStart({ message: 'First' })()
  const stopSecond = waitStart({ message: 'Second', minimumDelaySec: 1 })
  expect(waits.message).toBe('')
  vi.advanceTimersByTime(1000)
  expect(waits.message).toBe('Second')
  stopSecond()
})

test('an action that waited and fails spoils neither the work before it nor the page', async () => {
  vi.spyOn(console, 'error').mockImplementation(() => {})
  const done = underWait(() => 'saved')
  const after = vi.fn()
  onReady(() => { throw new Error('no') })
  onReady(after)
  expect(await done).toBe('saved')
  vi.runAllTimers()
  expect([after.mock.calls.length, window.status]).toEqual([1, '1'])
})

test('closing the overlay hides it until a wait starts; what waits for the end still waits', async () => {
  const ready = vi.fn()
  const stop = waitStart({ canClose: true })
  onReady(ready)
  manualClose()
  expect([isWaiting(), ready.mock.calls.length]).toEqual([false, 0])
  const failed = underWait(() => Promise.reject(new Error('no')))
  expect(isWaiting()).toBe(true)
  await expect(failed).rejects.toThrow('no')
  stop()
  expect(ready).toHaveBeenCalledOnce()
})
