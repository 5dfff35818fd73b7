/*
 * Runs the real edition code against replaced service functions and checks the last record or
 * query that would go to the server. In the pause tests, the record passed in is what this page
 * knows, and the result of `getWorkLog` is what is stored meanwhile. The first test replaces only
 * `http.put`, because it needs the real `updateWorkLog`; the later ones replace that too.
 */
import { expect, test, vi } from 'vitest'
import { authPersistence } from '../core/device/authPersistence'
import * as errors from '../core/dialogs/errors'
import { on } from '../core/events'
import { http } from '../core/http/http'
import { useAttention } from '../focus/attention'
import { focusService } from '../focus/focusService'
import { timesheetService } from './timesheetService'
import { editWorkLog, workLogEditionOnId } from './workLogEdition'

test('hours that are set back after a lost response are saved: the server may have the first change', async () => {
  const put = vi.spyOn(http, 'put').mockRejectedValueOnce({ status: -1 }).mockResolvedValue({})
  const log = { id: 5, durationSec: 7200, comment: 'Deck' }
  await timesheetService.updateWorkLog({ ...log, durationSec: 10_800 }, log).catch(() => {})
  // Compared with `log`, only the comment differs, as the duration is 7200 again. The query must
  // still name the duration: if the failed request did arrive, the server holds 10800.
  await timesheetService.updateWorkLog({ ...log, comment: 'Porch' }, log)
  expect(put.mock.lastCall![2]).toMatchObject({ modified: 'comment|durationSec' })
})

test('a timer of the attention list can be stopped, and the list is then loaded again once', async () => {
  authPersistence.setUserName('ann')
  const getFocus = vi.spyOn(focusService, 'getFocus').mockResolvedValue([])
  vi.spyOn(timesheetService, 'getWorkLog').mockResolvedValue([{ id: 3, startDate: '2026-10-15T08:00:00Z' }])
  const update = vi.spyOn(timesheetService, 'updateWorkLog').mockImplementation(async (log) => log)
  useAttention()
  const clockOut = vi.fn()
  // Plays the popup: `clockOut` does nothing until the broadcast hands over `save`, so this
  // listener must exist before the timer is opened.
  on('show-work-log', ({ workLog, save }) => { clockOut.mockImplementation(() => save!({ ...workLog, durationSec: 3600 })) })
  await workLogEditionOnId(3)
  // Loads before the save don't count. The save broadcasts two events, but may cause just one
  // load.
  getFocus.mockClear()
  await clockOut()
  expect(update.mock.lastCall![0]).toMatchObject({ id: 3, durationSec: 3600 })
  expect(getFocus).toHaveBeenCalledOnce()
})

test('pausing a timer on an outdated page changes neither finished hours nor an earlier pause', async () => {
  const log = { id: 4, startDate: '2026-10-15T08:00:00Z' }
  const update = vi.spyOn(timesheetService, 'updateWorkLog').mockImplementation(async (sent) => sent)
  // `log` has neither field, so the click counts as a pause. It is applied to the loaded record,
  // where `pause` leaves the duration alone and keeps a pause date that is already set.
  for (const there of [{ durationSec: 3600 }, { lastPauseDate: '2026-10-15T09:00:00Z' }]) {
    vi.spyOn(timesheetService, 'getWorkLog').mockResolvedValue([{ ...log, ...there }])
    await editWorkLog(log, { pauseResume: true })
    expect(update.mock.lastCall![0]).toMatchObject(there)
  }
})

test('a pause without a connection begins at the click, also if it is saved later', async () => {
  vi.useFakeTimers({ now: new Date('2026-10-15T10:00:00Z'), toFake: ['Date'] })
  const showError = vi.spyOn(errors, 'showError').mockImplementation(() => {})
  const log = { id: 6, startDate: '2026-10-15T08:00:00Z' }
  vi.spyOn(timesheetService, 'getWorkLog').mockRejectedValueOnce({ status: -1 }).mockResolvedValue([log])
  const update = vi.spyOn(timesheetService, 'updateWorkLog').mockImplementation(async (sent) => sent)
  await editWorkLog(log, { pauseResume: true })
  vi.setSystemTime(new Date('2026-10-15T10:30:00Z'))
  // The retry runs at 10:30 but uses the time kept from the click, 10:00. It isn't awaited, hence
  // the waiting below.
  showError.mock.lastCall![1]!.retry!()
  await vi.waitFor(() => expect(update.mock.lastCall![0]).toMatchObject({ lastPauseDate: '2026-10-15T10:00:00.000Z' }))
})
