import { expect, test, vi } from 'vitest'
import { authPersistence } from '../core/device/authPersistence'
import { on } from '../core/events'
import { useAttention } from '../focus/attention'
import { focusService } from '../focus/focusService'
import { timesheetService } from './timesheetService'
import { workLogEditionOnId } from './workLogEdition'

test('the timer that the attention list names is clocked out, and the list is read again once', async () => {
  authPersistence.setUserName('ann')
  const getFocus = vi.spyOn(focusService, 'getFocus').mockResolvedValue([])
  vi.spyOn(timesheetService, 'getWorkLog').mockResolvedValue([{ id: 3, startDate: '2026-10-15T08:00:00Z' }])
  const update = vi.spyOn(timesheetService, 'updateWorkLog').mockImplementation(async (log) => log)
  useAttention()
  const clockOut = vi.fn()
  on('show-work-log', ({ workLog, save }) => { clockOut.mockImplementation(() => save!({ ...workLog, durationSec: 3600 })) })
  await workLogEditionOnId(3)
  getFocus.mockClear()
  await clockOut()
  expect(update.mock.lastCall![0]).toMatchObject({ id: 3, durationSec: 3600 })
  expect(getFocus).toHaveBeenCalledOnce()
})
