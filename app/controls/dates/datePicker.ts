import { showDialog } from '../../core/dialogs/dialogs'
import { res } from '../../core/texts/texts'
import { dateTimePickerController, type DatePickerOptions, type DateTab } from './dateTimePickerController'
import DateTimePickerView from './DateTimePickerView.vue'
import { takeTestDate } from './testAuto'

export interface DatePickerRequest extends Omit<DatePickerOptions, 'onChange' | 'delete' | 'cancel' | 'ok'> {
  /** The title of the dialog. */
  caption?: string
  /** Can return another date, which replaces the picked one. */
  onDateChange?: (value: Date, tab: DateTab) => Date
  onDateChangeTo?: (value: Date, tab: DateTab) => Date
  delete?: (picked: PickedDate) => void
  cancel?: (picked: PickedDate) => void
  ok?: (picked: PickedDate) => void
  onClosed?: () => void
}

/** The same object as the request, with the dates that are picked at the moment. */
type PickedDate = DatePickerRequest & { date: Date, to: Date, close: () => void }

/** Asks for a date, a time or both: const date = await pickDate({ caption, date: job.start }). Undefined if the user closes the dialog. */
export const pickDate = (request: Pick<DatePickerRequest, 'caption' | 'date' | 'format'>) => new Promise<Date | undefined>((answer) => datePicker({
  ...request,
  ok(picked) {
    answer(picked.date)
    picked.close()
  },
  onClosed: () => answer(undefined),
}))

/** Like pickDate(), but can also correct the picked date, delete it, or ask for a start and an end. The caller closes the dialog. */
export function datePicker(request: DatePickerRequest) {
  const picked = request as PickedDate
  picked.date = takeTestDate() ?? request.date ?? new Date()
  picked.to ??= new Date()

  const model = dateTimePickerController({
    ...request,
    delete: request.delete && (() => request.delete!(picked)),
    cancel: request.cancel && (() => request.cancel!(picked)),
    ok: () => request.ok?.(picked),
    onChange(value, tab) {
      if (tab === 'to') picked.to = request.onDateChangeTo?.(value, tab) ?? value
      else picked.date = request.onDateChange?.(value, tab) ?? value
      // onDateChange may have moved the end together with the start.
      if (tab !== 'to') model.to = picked.to
      if (request.format === 'month') request.ok?.(picked)
    },
  })
  const title = request.caption || res(request.format === 'time' ? 'QV.TIME' : 'QV.DATE')
  const { onClosed } = request
  picked.close = showDialog(DateTimePickerView, { title, noScroll: true, extraClasses: 'date-time-picker', props: { model }, onClosed }).close
}
