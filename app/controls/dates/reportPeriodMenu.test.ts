import { afterEach, beforeEach, expect, test, vi } from 'vitest'
import type { MenuItem } from '../buttons/menuItem'
import { dateText } from '../display/dateText'
import { reportPeriodMenu } from './reportPeriodMenu'

const picked = vi.fn()
const periods = (items: MenuItem[]) => items.filter(({ callback }) => callback).map(({ callback }) => {
  callback!()
  return picked.mock.lastCall!.map((date: Date) => dateText(date)).join(' - ')
})

beforeEach(() => { vi.useFakeTimers({ now: new Date(2025, 4, 14, 15) }) })
afterEach(() => vi.useRealTimers())

test('the current and the last week, month, quarter and year', () => {
  expect(periods(reportPeriodMenu(picked).items)).toEqual([
    'May 11, 2025 - May 18, 2025', 'May 04, 2025 - May 10, 2025',
    'May 01, 2025 - May 31, 2025', 'Apr 01, 2025 - Apr 30, 2025',
    'Apr 01, 2025 - Jun 30, 2025', 'Jan 01, 2025 - Mar 31, 2025',
    'Jan 01, 2025 - Dec 31, 2025', 'Jan 01, 2024 - Dec 31, 2024',
  ])
  expect(picked.mock.calls.flat().filter((date: Date) => date.getHours())).toEqual([])
})

test('the last 18 months, with a separator between two years but none at the end', () => {
  vi.setSystemTime(new Date(2025, 5, 30))
  const { items2 } = reportPeriodMenu(picked)
  expect(items2.map(({ label }) => label?.slice(0, 3) ?? '-').join(' '))
    .toBe('Jun May Apr Mar Feb Jan - Dec Nov Oct Sep Aug Jul Jun May Apr Mar Feb Jan')
  expect(periods(items2).at(4)).toBe('Feb 01, 2025 - Feb 28, 2025')
})
