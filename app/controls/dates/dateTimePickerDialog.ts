import { showDialog } from '../../core/dialogs'
import { res } from '../../core/texts'
import DateTimePickerContent from './DateTimePickerContent.vue'
import { dateTimePickerController, type DatePickerOptions } from './dateTimePickerController'
import DateTimePickerFooter from './DateTimePickerFooter.vue'
import DateTimePickerTabs from './DateTimePickerTabs.vue'

/** The dialog behind datePicker(), which is what screens call. */
export function showDateTimePickerDialog(options: DatePickerOptions) {
  const { close } = showDialog({
    title: options.caption || res(options.format === 'time' ? 'QV.TIME' : 'QV.DATE'),
    model: dateTimePickerController(options),
    // The tabs stand where the caption would.
    header: options.format === 'datetime' ? DateTimePickerTabs : undefined,
    content: DateTimePickerContent,
    footer: DateTimePickerFooter,
    noScroll: true,
    extraClasses: 'date-time-picker',
  })
  return { close }
}
