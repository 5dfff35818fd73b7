// @vitest-environment jsdom
import { createApp, nextTick } from 'vue'
import { expect, test, vi } from 'vitest'
import { on } from '../../core/events'
import { pullDownRefresh } from '../../core/navigation/pullDownRefresh'
import PullDownRefresh from './PullDownRefresh.vue'

test('every pull starts from zero, also after an interrupted one', async () => {
  const refresh = vi.fn()
  on('refresh', refresh)
  createApp(PullDownRefresh).mount(document.createElement('div'))
  const touch = (type: string, clientY?: number) =>
    document.body.dispatchEvent(Object.assign(new Event(type, { bubbles: true }), { touches: [{ clientY }] }))
  async function pull(...ys: number[]) {
    pullDownRefresh.setEnabled(true)
    await nextTick()
    // Carries no clientY, so a distance can only be measured from the first touchmove.
    touch('touchstart')
    for (const y of ys) touch('touchmove', y)
  }

  await pull(200, 210)
  pullDownRefresh.setEnabled(false)
  await nextTick()
  touch('touchend')
  // Measured from its own start, this pull is 40 long; from the 200 of the interrupted one it
  // would be 240.
  await pull(400, 440)
  touch('touchend')
  expect(refresh).not.toHaveBeenCalled()
  // Gets as far as the successful pull below, but moves back by 10 before the finger lifts.
  await pull(400, 700, 690)
  touch('touchend')
  expect(refresh).not.toHaveBeenCalled()
  await pull(400, 700)
  touch('touchend')
  // Without a new touchstart, this must not refresh again.
  touch('touchend')
  expect(refresh).toHaveBeenCalledOnce()
})
