import { effectScope, nextTick, reactive } from 'vue'
import { afterEach, beforeEach, expect, test, vi } from 'vitest'
import { dateSlider } from './dateSlider'

beforeEach(() => { vi.useFakeTimers({ now: new Date('2026-10-14T10:00') }) })
afterEach(() => { vi.useRealTimers() })

/** Creates a strip 400 px wide on Wednesday, October 14. `told` holds what the strip reports, as days of October. */
function strip(view?: string) {
  const told = { selected: 14, range: [11, 18] }
  const days = (...dates: Date[]) => dates.map((date) => date.getDate())
  const props = reactive({ startDate: new Date('2026-10-11T00:00'), date: new Date('2026-10-14T10:00'), view })
  const slider = effectScope().run(() => dateSlider(props, {
    select: (date) => { [told.selected] = days(date) }, change: (...range) => { told.range = days(...range) },
  }))!
  const drag = (x: number, y: number, fromBottom = 40) => {
    slider.press({ clientX: 200, clientY: 20 } as PointerEvent, fromBottom)
    for (const part of [0.05, 0.5, 1]) slider.move({ clientX: 200 + x * part, clientY: 20 + y * part } as PointerEvent, 400)
    slider.release()
  }
  return { props, slider, told, drag }
}

test('dragging sideways changes the week; dragging down opens a list, which closes at the selected day', () => {
  const week = strip()
  week.drag(-80, 0)
  expect(week.told).toEqual({ selected: 21, range: [18, 25] })
  week.drag(-440, 0)
  expect(week.told.range).toEqual([1, 8])
  week.drag(20, 0)
  expect(week.told.range).toEqual([1, 8])

  const list = strip()
  list.drag(0, 60, 5)
  expect([list.slider.strip.isOpen, list.told.selected]).toEqual([true, 14])
  list.slider.wheel({ deltaY: 300 } as WheelEvent)
  list.slider.toggle()
  expect([list.slider.strip.isOpen, list.told]).toEqual([false, { selected: 14, range: [11, 18] }])
})

test('a day selected in the list stays visible', async () => {
  const { props, slider, drag } = strip()
  drag(0, 60, 5)
  drag(0, -84)
  props.date = new Date('2026-11-11T00:00')
  await nextTick()
  // The first week is hidden above the list.
  expect(slider.weeks[1].start).toEqual(new Date('2026-11-08T00:00'))
})

test('the arrows keep the weekday; above the monthly view, the week cannot be changed', () => {
  const week = strip('weekly')
  week.slider.step(-1)
  expect(week.told).toEqual({ selected: 7, range: [4, 11] })
  const month = strip('monthly')
  month.drag(-200, 0)
  month.slider.step(1)
  expect(month.told.range).toEqual([11, 18])
})
