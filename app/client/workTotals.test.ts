import { expect, test } from 'vitest'
import { workTotals } from './workTotals'

test('hours and trips also count on the last day of a week, month, quarter or year', () => {
  const at = (startDate: string, hours: number) => ({ startDate: new Date(startDate), durationSec: hours * 3600 })
  const logs = [
    at('2026-03-28T20:00', 1), // Saturday
    at('2026-03-31T15:00', 2), at('2026-03-31T23:00', 4), // into April
    at('2025-12-31T20:00', 3), at('2026-01-01T00:00', 16), { startDate: new Date('2026-04-01T08:00') },
  ]
  const mileages = [{ date: '2026-03-31T00:00', distance: 10, distanceUnit: 'km' as const }, { date: '2026-04-01T00:00', distance: 1, distanceUnit: 'mi' as const }]
  const totals = workTotals(logs, mileages, 'km', new Date('2026-04-01T10:00'))
  expect(totals.slice(2, 5).map(({ distance }) => distance)).toEqual([1.609344, 10, 1.609344])
  const hours = Object.fromEntries(totals.map(({ label, totalSec }) => [label, totalSec / 3600]))
  expect(hours).toEqual({ 'R.CW': 6, 'R.LW': 1, 'R.CM': 4, 'R.LM': 3, 'R.CQ': 4, 'R.LQ': 19, 'R.CY': 23, 'R.LY': 3 })
})
