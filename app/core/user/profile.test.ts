import { expect, test, vi } from 'vitest'
import { nativeBridge } from '../device/nativeBridge'
import { setupProfile } from './profile'

test.each([
  ['not in a browser', false, true, 120, []],
  ['stopped without an interval', true, true, 0, [[0, 0, false]]],
  ['started with an interval', true, true, 120, [[1, 120, true]]],
  ['not without permission', true, false, 120, []],
])('recording of positions: %s', (_, isApp, granted, backgroundGPSFreqSec, sent) => {
  vi.spyOn(nativeBridge, 'isApp').mockReturnValue(isApp)
  vi.spyOn(nativeBridge, 'askPermissions').mockImplementation((asked, answer) => answer(granted && !asked.includes('BACKGROUND'), true))
  const config = vi.spyOn(nativeBridge, 'configGPSDataCollection').mockReset()
  setupProfile({ backgroundGPSFreqSec, backgroundGPSKeepOnHighFreq: true })
  expect(config.mock.calls).toEqual(sent)
})
