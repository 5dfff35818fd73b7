import { effectScope } from 'vue'
import { expect, test, vi } from 'vitest'
import { broadcast, on } from './events'

test('all listeners are called in order until their scope ends, even if one of them fails', () => {
  vi.spyOn(console, 'error').mockImplementation(() => {})
  const heard: string[] = []
  const screen = effectScope()
  screen.run(() => {
    on('refresh', () => {
      heard.push('first')
      throw new Error('a broken listener')
    })
  })
  on('refresh', () => heard.push('second'))

  broadcast('refresh')
  screen.stop()
  broadcast('refresh')

  expect(heard).toEqual(['first', 'second', 'second'])
})
