import {
  addDays, dateOnly, endOfTheMonth, firstOfTheMonth, firstOfTheQuarter, firstOfTheWeek, firstOfTheYear, lastOfTheQuarter, lastOfTheWeek,
  lastOfTheYear,
} from '../../../model/dates/dates'
import { getMonthLabelLong } from '../../../model/dates/dateText'
import { language, res, type TextKey } from '../../core/texts/texts'
import type { MenuItem } from '../buttons/menuItem'

type Bound = (date: Date) => Date

/** Returns the menu of common periods: the current and last week, month, quarter and year, and each of the last 18 months. */
export function reportPeriodMenu(onPick: (start: Date, end: Date) => void) {
  /** Weeks have the current time of day, which would leave out the morning of their first day. */
  const pick = (start: Date, end: Date) => onPick(dateOnly(start), dateOnly(end))
  const current = (label: TextKey, first: Bound, last: Bound): MenuItem => ({
    label: res(label),
    callback: () => pick(first(new Date()), last(new Date())),
  })
  const previous = (label: TextKey, first: Bound): MenuItem => ({
    label: res(label),
    callback() {
      const end = addDays(first(new Date()), -1)
      pick(first(end), end)
    },
  })

  const items = [
    current('R.CW', firstOfTheWeek, lastOfTheWeek), previous('R.LW', firstOfTheWeek), {},
    current('R.CM', firstOfTheMonth, endOfTheMonth), previous('R.LM', firstOfTheMonth), {},
    current('R.CQ', firstOfTheQuarter, lastOfTheQuarter), previous('R.LQ', firstOfTheQuarter), {},
    current('R.CY', firstOfTheYear, lastOfTheYear), previous('R.LY', firstOfTheYear),
  ]

  const now = new Date()
  const items2 = Array.from({ length: 18 }, (_, index) => firstOfTheMonth(now, -index)).flatMap((month, index): MenuItem[] => [
    {
      label: `${getMonthLabelLong(month.getMonth(), language.value!)} ${month.getFullYear()}`,
      callback: () => onPick(month, endOfTheMonth(month)),
    },
    ...month.getMonth() === 0 && index < 17 ? [{}] : [],
  ])

  return { items, items2 }
}
