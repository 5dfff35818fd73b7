import { effectScope } from 'vue'
import { expect, test, vi } from 'vitest'
import { debounceRunner } from './debounceRunner'

test('only the last of several quick calls runs, and none after the scope has ended', () => {
  vi.useFakeTimers()
  const done: string[] = []
  const owner = effectScope()
  const { run, runNow } = owner.run(() => debounceRunner(500))!
  for (const name of ['first', 'second', 'third']) {
    run(() => done.push(name), () => done.push(`not ${name}`))
    vi.advanceTimersByTime(100)
  }
  vi.advanceTimersByTime(399)
  expect(done).toEqual(['not first', 'not second'])
  vi.advanceTimersByTime(1)
  expect(done.splice(0)).toEqual(['not first', 'not second', 'third'])

  run(() => done.push('waits'))
  runNow(() => done.push('now'))
  run(() => done.push('late'))
  owner.stop()
  vi.advanceTimersByTime(500)
  expect(done).toEqual(['now'])
})
