import { expect, test } from 'vitest'
import { PromiseQueue } from './promiseQueue'

/** Queues tasks such as 'a1' (group 'a') behind a running task, and returns the names of those that ran. */
async function order(entries: string[], optimize = true) {
  const called: string[] = []
  const queue = new PromiseQueue(optimize)
  const task = (name: string) => async () => {
    called.push(name)
    if (name.startsWith('f')) throw new Error(name)
  }
  queue.run(task('first'), 'first')
  expect(called).toEqual(['first'])
  for (const name of entries) queue.run(task(name), name[0])
  await new Promise((done) => setTimeout(done))
  return called.slice(1)
}

test('the oldest waiting task starts; then each group keeps only its newest task, at the place of its first one', async () => {
  expect(await order(['a2', 'a3', 'a4'])).toEqual(['a2', 'a4'])
  expect(await order(['x', 'a1', 'b1', 'a2'])).toEqual(['x', 'a2', 'b1'])
  expect(await order(['a1', 'f1', 'a2'])).toEqual(['a1', 'f1', 'a2'])
  expect(await order(['a1', 'a2', 'a3'], false)).toEqual(['a1', 'a2', 'a3'])
})

test('flush starts all waiting tasks when the page is closed', () => {
  const called: string[] = []
  const queue = new PromiseQueue(true)
  for (const name of ['a1', 'a2', 'b1', 'a3']) {
    queue.run(() => {
      called.push(name)
      return new Promise(() => {})
    }, name[0])
  }
  queue.flush()
  expect(called).toEqual(['a1', 'a3', 'b1'])
})
