import { beforeAll, expect, test, vi } from 'vitest'
import { RepeatFrequency } from '../../model/agenda'
import { useLanguage } from '../core/texts/texts'
import { repeatText } from './repeatText'

beforeAll(async () => {
  const texts = {
    'AG.FREQUENCY': 'Frequency', 'AG.FREQWEEKLY': 'Weekly', 'AG.FREQYEARLY': 'Yearly', 'AG.INTERVAL': 'Interval', 'AG.UNTIL': 'Until',
    'WD.1': 'Monday', 'WD.3': 'Wednesday',
  }
  vi.stubGlobal('window', {})
  vi.stubGlobal('fetch', async () => Response.json(texts))
  await useLanguage('en')
})

const { None, Weekly, Yearly } = RepeatFrequency
const until = 'Until: Dec 31, 2026 5:00 PM'

test.each([
  [None, []],
  [Weekly, ['Frequency: Weekly', 'Interval: 2 (M W)', until]],
  [Yearly, ['Frequency: Yearly', until]],
])('frequency %d', (frequency, lines) => {
  const date = new Date(2026, 11, 31, 17)
  expect(repeatText({ startDate: date, endDate: date, frequency, repeatInterval: 2, repeatDays: '1,3', repeatUntil: date })).toEqual(lines)
})
