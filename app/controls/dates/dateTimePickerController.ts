import { computed, reactive, ref, shallowRef } from 'vue'
import { analyticsService } from '../../core/device/analytics'
import { authPersistence } from '../../core/device/authPersistence'

export type DateTab = 'date' | 'time' | 'to'
/** 'roll' shows wheels, 'clock' shows a calendar for dates and a clock face for times. */
export type PickerType = 'roll' | 'clock'

export interface DatePickerOptions {
  /** 'datetime' adds a tab for the time, 'datetimeto' two tabs for a start and an end time. 'month' picks a whole month. */
  format?: 'date' | 'time' | 'datetime' | 'datetimeto' | 'month'
  pickerActiveTab?: DateTab
  /** The current time by default. */
  date?: Date | null
  to?: Date | null
  /** The dialog has a button for each given callback, and always one for `ok`. The callbacks have to close the dialog themselves. */
  delete?: () => void
  cancel?: () => void
  ok?: () => void
  onChange?: (value: Date, tab: DateTab) => void
  onChangeTab?: (tab: DateTab) => void
}

/** Returns the day of one date with the time of another. */
const dayAt = (day: Date, time: Date) =>
  new Date(day.getFullYear(), day.getMonth(), day.getDate(), time.getHours(), time.getMinutes(), time.getSeconds())

/** The state and actions of the date dialog. Remembers the chosen picker type and minute increment for later dialogs. */
export function dateTimePickerController(options: DatePickerOptions) {
  const format = options.format ?? 'date'
  const pickerActiveTab = ref(options.pickerActiveTab ?? (format === 'time' ? 'time' : 'date'))
  const datePickerType = ref((authPersistence.getDatePickerType() || 'roll') as PickerType)
  const timePickerType = ref((authPersistence.getTimePickerType() || datePickerType.value) as PickerType)
  const timePickerInc = ref(authPersistence.getTimePickerInc())
  const date = shallowRef(options.date ?? new Date())
  const to = shallowRef(options.to ?? new Date())

  /** The date that the active tab shows and changes. */
  const value = computed({
    get: () => (pickerActiveTab.value === 'to' ? to : date).value,
    set(picked) {
      const tab = pickerActiveTab.value
      if (tab === 'to') to.value = picked
      else date.value = tab === 'date' ? dayAt(picked, date.value) : dayAt(date.value, picked)
      options.onChange?.(value.value, tab)
    },
  })

  const pickerType = computed(() => {
    if (pickerActiveTab.value !== 'date') return timePickerType.value
    return format === 'month' ? 'clock' : datePickerType.value // the calendar picks a month with one click, the wheels can't
  })

  function setPickerActiveTab(tab: DateTab) {
    pickerActiveTab.value = tab
    options.onChangeTab?.(tab)
  }

  function setDatePickerType(type: PickerType) {
    datePickerType.value = type
    authPersistence.setDatePickerType(type)
    analyticsService.sendEvent(`date-picker-${type}`)
  }

  function setTimePickerType(type: PickerType) {
    timePickerType.value = type
    authPersistence.setTimePickerType(type)
    analyticsService.sendEvent(`time-picker-${type}`)
  }

  function toggleTimePickerInc() {
    const next: Record<number, number> = { 1: 5, 5: 15 }
    timePickerInc.value = next[timePickerInc.value] ?? 1
    authPersistence.setTimePickerInc(timePickerInc.value)
    analyticsService.sendEvent(`time-picker-inc-${timePickerInc.value}`)
  }

  return reactive({
    format, value, to, pickerActiveTab, pickerType, timePickerInc,
    setPickerActiveTab, setDatePickerType, setTimePickerType, toggleTimePickerInc,
    delete: options.delete, cancel: options.cancel, ok: options.ok,
  })
}

export type DateTimePicker = ReturnType<typeof dateTimePickerController>
