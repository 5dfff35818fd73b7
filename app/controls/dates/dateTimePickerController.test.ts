// @vitest-environment jsdom
import { beforeEach, expect, test, vi } from 'vitest'
import { authPersistence } from '../../core/device/authPersistence'
import { dateTimePickerController, type DatePickerOptions } from './dateTimePickerController'

beforeEach(() => {
  localStorage.clear()
  authPersistence.forgetMemory()
})

test.each<[DatePickerOptions, string]>([
  [{}, 'date'],
  [{ format: 'time' }, 'time'],
  [{ format: 'datetimeto' }, 'date'],
  [{ format: 'datetimeto', pickerActiveTab: 'to' }, 'to'],
])('%j opens on the tab "%s"', (options, tab) => {
  expect(dateTimePickerController(options).pickerActiveTab).toBe(tab)
})

test('picking a date keeps the time, picking a time keeps the date, and the end is separate', () => {
  const onChange = vi.fn()
  const picker = dateTimePickerController({ format: 'datetimeto', date: new Date(2026, 9, 26, 14, 45, 7), to: new Date(2026, 9, 28, 16), onChange })
  picker.value = new Date(2026, 10, 2)
  expect(onChange).toHaveBeenLastCalledWith(new Date(2026, 10, 2, 14, 45, 7), 'date')
  picker.setPickerActiveTab('time')
  picker.value = new Date(2000, 0, 1, 0, 5)
  expect(onChange).toHaveBeenLastCalledWith(new Date(2026, 10, 2, 0, 5), 'time')
  picker.setPickerActiveTab('to')
  picker.value = new Date(2026, 9, 28, 17)
  expect(onChange).toHaveBeenLastCalledWith(new Date(2026, 9, 28, 17), 'to')
})

test('picker type and minute increment are remembered for later dialogs, also after a reload', () => {
  const first = dateTimePickerController({ format: 'datetime' })
  expect([first.pickerType, first.timePickerInc]).toEqual(['roll', 15])
  first.setDatePickerType('clock')
  first.toggleTimePickerInc()
  first.toggleTimePickerInc()
  authPersistence.forgetMemory()

  const later = dateTimePickerController({ format: 'time' })
  expect([later.pickerType, later.timePickerInc]).toEqual(['clock', 5])
  later.toggleTimePickerInc()
  later.setTimePickerType('roll')
  expect([later.timePickerInc, dateTimePickerController({}).pickerType]).toEqual([15, 'clock'])
})
