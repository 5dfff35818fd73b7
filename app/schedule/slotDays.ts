import { areSameDatesOnly, clockDate } from '../../model/dates/dates'
import type { ScheduleSlot } from '../../model/schedule'

/** Groups sorted times by day, in the time zone of the business. */
export function buildSlots(slots: ScheduleSlot[], timeZone?: string) {
  const days: { day: Date, slots: (ScheduleSlot & { clock: Date })[] }[] = []
  for (const slot of slots) {
    const clock = clockDate(slot.dateTime, timeZone)
    const last = days.at(-1)
    if (last && areSameDatesOnly(last.day, clock)) last.slots.push({ ...slot, clock })
    else days.push({ day: clock, slots: [{ ...slot, clock }] })
  }
  return days
}
