// @vitest-environment jsdom
import { beforeEach, expect, test, vi } from 'vitest'
import { isWaiting, manualClose, onReady, waitStart, underWait, waits } from './waits'

beforeEach(() => { vi.useFakeTimers() })

test('the page is marked as loaded after the last wait, unless a new wait starts at once', () => {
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

test('a short wait shows neither its delayed message nor that of an earlier wait', () => {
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

test('a failing onReady action affects neither the finished work nor the other actions', async () => {
  vi.spyOn(console, 'error').mockImplementation(() => {})
  const done = underWait(() => 'saved')
  const after = vi.fn()
  onReady(() => { throw new Error('no') })
  onReady(after)
  expect(await done).toBe('saved')
  vi.runAllTimers()
  expect([after.mock.calls.length, window.status]).toEqual([1, '1'])
})

test('a closed overlay is hidden until the next wait starts, and onReady actions still run only at the end', async () => {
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
