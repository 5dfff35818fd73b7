// @vitest-environment jsdom
import { beforeEach, expect, test, vi } from 'vitest'
import { dialogStack } from '../../core/dialogs/dialogs'
import { freshPage } from '../../core/pageState'
import { datePicker, type DatePickerRequest } from './datePicker'
import type { DateTimePicker } from './dateTimePickerController'
import { durationPicker, type DurationPicker, type DurationRequest } from './durationPicker'

beforeEach(freshPage)

const shown = <Model>() => (dialogStack.dialogs[0].request.props as { model: Model }).model

test('the request contains the picked date, corrected by the caller, who also closes the dialog', () => {
  const request: DatePickerRequest = {
    date: new Date(2026, 9, 26),
    onDateChange: (value) => (value < new Date(2026, 9, 1) ? new Date(2026, 9, 1) : value),
    ok: vi.fn((picked) => picked.close()),
  }
  datePicker(request)
  shown<DateTimePicker>().value = new Date(2026, 8, 3)
  expect(request.date).toEqual(new Date(2026, 9, 1))
  expect(request.ok).not.toHaveBeenCalled()
  shown<DateTimePicker>().ok!()
  expect(request.ok).toHaveBeenCalledOnce()
  expect(dialogStack.dialogs).toEqual([])
})

test('one click picks a month, whichever type of picker the user prefers', () => {
  const ok = vi.fn()
  datePicker({ format: 'month', ok })
  expect(shown<DateTimePicker>().pickerType).toBe('clock')
  shown<DateTimePicker>().value = new Date(2026, 1, 1)
  expect(ok.mock.lastCall![0].date.getMonth()).toBe(1)
})

test('an automated test can set the date of the next picker, once', () => {
  window.testAuto = { datePicker: new Date(2026, 1, 3) }
  const [first, second]: DatePickerRequest[] = [{}, { date: new Date(2026, 5, 1) }]
  datePicker(first)
  datePicker(second)
  expect([first.date, second.date]).toEqual([new Date(2026, 1, 3), new Date(2026, 5, 1)])
})

test.each([
  [5400, '1:30', 5400],
  [null, '0:0', 0],
  [90_000, '1:0', 90_000],
])('a duration of %s seconds shows as %s and is saved as %s', (durationSec, time, saved) => {
  const request: DurationRequest = { caption: 'Duration', durationSec }
  durationPicker(request)
  const { date, save } = shown<DurationPicker>()
  expect(`${date.getHours()}:${date.getMinutes()}`).toBe(time)
  save()
  expect(request.durationSec).toBe(saved)
})
