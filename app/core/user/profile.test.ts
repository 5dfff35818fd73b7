import { expect, test, vi } from 'vitest'
import { nativeBridge } from '../device/nativeBridge'
import { setupProfile } from './profile'

test.each([
  ['in a browser nothing', false, true, 120, []],
  ['without an interval it ends', true, true, 0, [[0, 0, false]]],
  ['with one it starts', true, true, 120, [[1, 120, true]]],
  ['without permission nothing', true, false, 120, []],
])('recording of the way: %s', (_, isApp, granted, backgroundGPSFreqSec, sent) => {
  vi.spyOn(nativeBridge, 'isApp').mockReturnValue(isApp)
  vi.spyOn(nativeBridge, 'askPermissions').mockImplementation((asked, answer) => answer(granted && !asked.includes('BACKGROUND'), true))
  const config = vi.spyOn(nativeBridge, 'configGPSDataCollection').mockReset()
  setupProfile({ backgroundGPSFreqSec, backgroundGPSKeepOnHighFreq: true })
  expect(config.mock.calls).toEqual(sent)
})
