import { computed, reactive, ref, shallowRef } from 'vue'
import { analyticsService } from '../../core/device/analytics'
import { authPersistence } from '../../core/device/authPersistence'

export type DateTab = 'date' | 'time' | 'to'
/** Wheels, or what is looked at: a calendar for dates, a clock face for times. */
export type PickerType = 'roll' | 'clock'

export interface DatePickerOptions {
  /** 'datetime' adds a tab for the time, 'datetimeto' two for a start and an end; 'month' starts with the years. */
  format?: 'date' | 'time' | 'datetime' | 'datetimeto' | 'month'
  pickerActiveTab?: DateTab
  /** Now, when there is none. */
  date?: Date | null
  to?: Date | null
  /** A button shows for each of these that is given, and always for ok. None closes the dialog by itself. */
  delete?: () => void
  cancel?: () => void
  ok?: () => void
  onChange?: (value: Date, tab: DateTab) => void
  onChangeTab?: (tab: DateTab) => void
}

/** One day at the time of another. */
const dayAt = (day: Date, time: Date) =>
  new Date(day.getFullYear(), day.getMonth(), day.getDate(), time.getHours(), time.getMinutes(), time.getSeconds())

/** What the date dialog shows and does. Style and minute step are remembered for every later dialog. */
export function dateTimePickerController(options: DatePickerOptions) {
  const format = options.format ?? 'date'
  const pickerActiveTab = ref(options.pickerActiveTab ?? (format === 'time' ? 'time' : 'date'))
  const datePickerType = ref((authPersistence.getDatePickerType() || 'roll') as PickerType)
  const timePickerType = ref((authPersistence.getTimePickerType() || datePickerType.value) as PickerType)
  const timePickerInc = ref(authPersistence.getTimePickerInc())
  const date = shallowRef(options.date ?? new Date())
  const to = shallowRef(options.to ?? new Date())

  /** What the open tab picks. */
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
    return format === 'month' ? 'clock' : datePickerType.value // one touch picks a month: no wheel does that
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
