import { beforeAll, expect, test, vi } from 'vitest'
import { FocusPriority, type FocusItem } from '../../model/focus'
import { useLanguage } from '../core/texts/texts'
import { getBannerTitle, getTitle } from './focusTitle'

const { AgendaNextTodayEvents, EstimateAccepted, InvoiceOverdue, WorkLogsInProgress } = FocusPriority

beforeAll(async () => {
  vi.useFakeTimers({ now: new Date(2026, 9, 15, 9, 12) })
  vi.stubGlobal('window', {})
  const texts = { 'FOCUS.6': 'Accepted', 'FOCUS.8': 'Overdue', 'FOCUS.11': 'Running', 'TS.PAUSED': 'Paused', 'BD.TODAY': 'Today' }
  vi.stubGlobal('fetch', async () => Response.json(texts))
  await useLanguage('en')
})

test.each<[string, string, Partial<FocusItem>]>([
  ['Smith', 'Smith', { priority: EstimateAccepted, title: 'Smith' }],
  ['Accepted: Smith', 'Accepted: Smith', { priority: EstimateAccepted, status: 1, title: 'Smith' }],
  ['Overdue (1d 01h)', 'Overdue (1d 01h)', { priority: InvoiceOverdue, status: 1, title: 'Smith', durationSec: 90_000 }],
  ['Running (1h05)', 'Running (1h05)', { priority: WorkLogsInProgress, status: 1, date: new Date(2026, 9, 15, 8, 7) }],
  ['Running (0h)', 'Running (0h)', { priority: WorkLogsInProgress, status: 1, date: new Date(2026, 9, 15, 9, 13) }],
  ['Paused (0h12)', 'Paused (0h12)', {
    priority: WorkLogsInProgress, status: 1, date: new Date(2026, 9, 15, 8), lastPauseDate: new Date(2026, 9, 15, 9),
  }],
  ['Roof', '10:30 AM (2h) - Roof', { priority: AgendaNextTodayEvents, title: 'Roof', date: new Date(2026, 9, 15, 10, 30), durationSec: 7200 }],
])('%s, in the app bar %s', (title, banner, item) => {
  const entry = { focusType: 'any', ...item }
  expect([getTitle(entry), getBannerTitle(entry)]).toEqual([title, banner])
})

test('in French, the unit for days is "j"', async () => {
  await useLanguage('fr')
  expect(getTitle({ focusType: 'any', priority: InvoiceOverdue, status: 1, durationSec: 90_000 })).toBe('Overdue (1j 01h)')
})
