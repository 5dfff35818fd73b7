import { expect, test } from 'vitest'
import { createOnce } from './createOnce'

test('a try after a lost answer has the key of the first; other words, or the same words after success, have a new one', async () => {
  const once = createOnce()
  const keys: string[] = []
  const send = (text: string, isLost = false) => once(async (key) => {
    keys.push(key)
    if (isLost) throw new Error()
  }, text).catch(() => {})
  for (const [text, isLost] of [['Hi', true], ['Hi', true], ['Hello', true], ['Hello', false], ['Hello', false]] as const) await send(text, isLost)
  expect(keys.map((key) => keys.indexOf(key))).toEqual([0, 0, 2, 2, 4])
})
