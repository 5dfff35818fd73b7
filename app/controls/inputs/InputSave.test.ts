// @vitest-environment jsdom
import { createApp, h, ref, type App } from 'vue'
import { beforeEach, expect, test, vi } from 'vitest'
import { isControlActiveForCalc } from '../../core/device/activeControl'
import InputSave from './InputSave.vue'

// The tests move the clock themselves. The async variants used below also let pending promises
// finish, so Vue has rendered and a finished save has been noted before the next step.
vi.useFakeTimers()
let app: App
let field: HTMLInputElement
const save = vi.fn()

/**
 * Mounts a new field that starts with "a", and points `app` and `field` to it. A test can call it
 * again to go on with another type of field.
 */
function show(type?: 'numeric') {
  const value = ref('a')
  const place = document.createElement('div')
  app = createApp(() => h(InputSave, {
    'modelValue': value.value,
    'onUpdate:modelValue': (typed) => { value.value = typed as string },
    'onSave': () => save(value.value),
    type,
  }))
  app.mount(place)
  field = place.querySelector('input')!
}
beforeEach(() => {
  save.mockReset()
  show()
})

/**
 * Each call uses up 100 ms, which count towards the delay before saving.
 */
async function type(text: string) {
  field.value = text
  field.dispatchEvent(new Event('input'))
  await vi.advanceTimersByTimeAsync(100)
}

/**
 * Waits longer than the delay, so a timer that was still running after the blur would show up as
 * an extra save.
 */
async function leave() {
  field.dispatchEvent(new Event('blur'))
  await vi.advanceTimersByTimeAsync(1000)
}

test('saves half a second after the last key or when the field loses the focus, and each value once', async () => {
  // Leaving an unchanged field must not save its initial "a".
  await leave()
  await type('ab')
  await type('abc')
  // 100 ms have passed since "abc" was typed, so this reaches 499 ms and the next step 500. The
  // timer of "ab" was replaced by the second change.
  await vi.advanceTimersByTimeAsync(399)
  expect(save).not.toHaveBeenCalled()
  await vi.advanceTimersByTimeAsync(1)
  expect(save.mock.calls).toEqual([['abc']])

  await type('abcd')
  await leave()
  // "x" is replaced by the stored "abcd" before its delay ends, so there is nothing new to save.
  await type('x')
  await type('abcd')
  await leave()
  expect(save.mock.calls).toEqual([['abc'], ['abcd']])
})

test('after a failure, saves again only when the field loses the focus again', async () => {
  save.mockRejectedValueOnce(new Error('offline'))
  await type('ab')
  // Even ten seconds bring no second attempt: a failed save doesn't start the timer again.
  await vi.advanceTimersByTimeAsync(10_000)
  expect(save).toHaveBeenCalledTimes(1)
  await leave()
  // The first leave() repeats the save, which now succeeds. The second one finds nothing left to
  // send.
  await leave()
  expect(save.mock.calls).toEqual([['ab'], ['ab']])
})

test('a text that could not be saved is sent again when its dialog closes', async () => {
  save.mockRejectedValueOnce(new Error('offline'))
  await type('ab')
  await vi.advanceTimersByTimeAsync(1000)
  // No time passes between closing and the check, so the save has to start while the field is
  // being removed.
  app.unmount()
  expect(save.mock.calls).toEqual([['ab'], ['ab']])
})

test.each(['stored', 'refused'])('what is typed during a save is saved after it, so that an older text can\'t arrive last; the first text is %s', async (outcome) => {
  // Will settle the first save, as stored or refused. Until it is called, that save stays open.
  let end = () => {}
  save.mockReturnValueOnce(new Promise<void>((done, refuse) => { end = outcome === 'stored' ? done : refuse }))
  for (const text of ['ab', 'abc']) {
    await type(text)
    await leave()
  }
  // "abc" has been left for a second but has to wait, because the save of "ab" is still open.
  expect(save.mock.calls).toEqual([['ab']])
  end()
  await vi.advanceTimersByTimeAsync(0)
  expect(save.mock.calls).toEqual([['ab'], ['abc']])
})

test('what is typed during a save is sent when the page is closed', async () => {
  // This save never ends, so the later text can't follow it in the usual way and depends on
  // `pagehide`.
  save.mockReturnValueOnce(new Promise(() => {}))
  for (const text of ['ab', 'abc']) {
    await type(text)
    await leave()
  }
  dispatchEvent(new Event('pagehide'))
  expect(save.mock.calls).toEqual([['ab'], ['abc']])
})

test('the calculator can fill a numeric field, but no text field', () => {
  const canFill = () => {
    field.dispatchEvent(new Event('focus'))
    return isControlActiveForCalc()
  }
  expect(canFill()).toBe(false)
  show('numeric')
  expect(canFill()).toBe(true)
})
