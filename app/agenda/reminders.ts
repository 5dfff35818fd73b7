import { ReminderType, type Reminder } from '../../model/agenda'
import { authPersistence, perUser } from '../core/device/authPersistence'

const { FirstReminder, SecondReminder } = ReminderType
/** Seconds from the start of the appointment: a day before, and half an hour before. */
const offsets = { [FirstReminder]: -86_400, [SecondReminder]: -1800 }
export const reminderTypes = [FirstReminder, SecondReminder]

const lastKey = (typeId: ReminderType) => `LastReminder-${typeId}`
const build = (typeId: ReminderType): Reminder => ({ typeId, offsetSec: offsets[typeId] })

type Reminders = Reminder[] | null | undefined
export const hasReminder = (reminders: Reminders, typeId: ReminderType) => !!reminders?.some((one) => one.typeId === typeId)

/** Returns the reminders with one type switched on or off. Each type occurs at most once. */
export function switchReminder(reminders: Reminders, typeId: ReminderType, isOn: boolean) {
  const others = (reminders ?? []).filter((one) => one.typeId !== typeId)
  return isOn ? [...others, build(typeId)] : others
}

/** Remembers the choice for the next new appointment. */
export const rememberReminder = (typeId: ReminderType, isOn: boolean) => authPersistence.setValue(perUser(lastKey(typeId)), isOn)
export const lastReminders = () => reminderTypes.filter((typeId) => authPersistence.getOwnValue(lastKey(typeId))).map(build)
