import { computed, onScopeDispose, reactive, watch } from 'vue'
import { addDays, areSameDatesOnly, diffDays, firstOfTheMonth, getWeek } from '../../model/dates/dates'
import type { Entry, TimesheetDay } from '../../model/timesheet'
import { analyticsService } from '../core/device/analytics'
import { on } from '../core/events'
import { debounceRunner } from '../core/records/debounceRunner'
import { newestOnly } from '../core/records/newestOnly'
import { bearsName } from './calendarText'

export interface DateSliderProps {
  /** Start of the range that the screen has loaded. */
  startDate: Date
  /** The selected day. */
  date: Date
  /** Loads the days of a range with their totals. */
  fetchTimesheet?: (start: Date, end: Date) => Promise<TimesheetDay[]>
  /** "weekly" adds an arrow on each side, "monthly" leaves only a bar with the weekdays. */
  view?: string
}
interface Tell {
  select: (date: Date, start: Date, end: Date) => void
  change: (start: Date, end: Date) => void
}

// Sizes in pixels, the same as in the styles of DateSlider.vue.
const line = 42
const gripHeight = 12
const closedHeight = line + 7 + gripHeight + 2
const openHeight = 5 * line + gripHeight + 2

const openDays = 28
const sunday = (date: Date) => getWeek(date).first
const weeksLater = (date: Date, weeks: number) => addDays(date, 7 * weeks)
const endOf = (start: Date, isOpen: boolean) => addDays(sunday(start), isOpen ? openDays : 7)
/** Returns the day, or the same weekday in the first week of the range if the day is outside. */
const keptIn = (date: Date, start: Date, end: Date) =>
  (date < sunday(start) || date >= sunday(end) ? addDays(start, date.getDay()) : date)

type Direction = 'sideways' | 'upDown' | undefined

/** Controller of the week strip. Dragging it sideways changes the week, dragging it down opens a list of weeks. */
export function dateSlider(props: DateSliderProps, tell: Tell) {
  const strip = reactive({
    /** The Sunday of the shown week, and of the week where the drag began. */
    startDate: sunday(props.startDate), dragDate: sunday(props.startDate),
    isOpen: false, opens: false,
    isDragging: false, isOnGrip: false, isWheeling: false, direction: undefined as Direction,
    x: 0, y: 0, moveX: 0, moveY: 0,
    /** How far the open list had been scrolled before this drag, in pixels. */
    kept: 0,
    days: [] as TimesheetDay[], overrides: [] as (Entry & { id?: unknown })[],
  })
  const isBar = () => props.view === 'monthly'
  const scrolled = () => (strip.isOnGrip ? 0 : strip.moveY) + strip.kept
  /** Returns how many earlier weeks scrolling has brought into the open list. */
  const above = () => (strip.isOpen ? Math.floor(scrolled() / line) : 0)
  const isList = () => strip.isOpen || strip.opens || strip.moveY > 0
  const shownFrom = () => (isList() ? weeksLater(strip.dragDate, -(above() + 1)) : strip.startDate)

  // Debounced while the user drags. A slow drag loads nothing until the release, which forces a request.
  const fetching = debounceRunner(150)
  const newest = newestOnly()
  let [lastCall, lastRange] = [0, '']
  function fetchDays(isForced = false) {
    const { fetchTimesheet } = props
    if (!fetchTimesheet || isBar()) return
    const start = shownFrom()
    const end = addDays(endOf(start, strip.isOpen), 14)
    const range = `${start.toDateString()} ${end.toDateString()}`
    if (isForced || (Date.now() - lastCall <= 250 && range !== lastRange)) {
      lastRange = range
      // If loading fails, the old totals stay.
      fetching.run(() => {
        const isNewest = newest()
        fetchTimesheet(start, end).then((days) => { if (isNewest()) strip.days = days }, () => {})
      })
    }
    lastCall = Date.now()
  }

  function goTo(date: Date) {
    strip.startDate = strip.dragDate = sunday(date)
  }
  watch(() => props.date, (date) => {
    goTo(date)
    // Undo the scrolling, so that the week of the day is the first one in the list.
    strip.kept = 0
    const end = endOf(date, strip.isOpen)
    tell.select(date, strip.startDate, end)
    tell.change(strip.startDate, end)
    fetchDays(true)
  })
  watch(isBar, () => fetchDays(true))
  on('calendar/date/changed', goTo)
  on('timesheet/changed', () => fetchDays(true))
  on('team/changed', () => fetchDays(true))
  on('timesheet/override', (entries) => { strip.overrides = entries })

  function ask(start: Date, end: Date) {
    tell.change(start, end)
    analyticsService.sendEvent('date-slider-change', start.toISOString())
  }

  /** Goes to the next week (1) or the previous one (-1). */
  function step(weeks: number) {
    if (isBar() || strip.isOpen) return
    goTo(weeksLater(strip.startDate, weeks))
    const end = weeksLater(strip.startDate, 1)
    tell.select(keptIn(props.date, strip.startDate, end), strip.startDate, end)
    ask(strip.startDate, end)
  }

  function settle(start: Date, isOpen: boolean, endsOpen: boolean) {
    strip.kept = isOpen ? scrolled() : -Math.floor(diffDays(strip.dragDate, props.startDate) / 7) * line
    goTo(start)
    Object.assign(strip, { direction: undefined, moveX: 0, moveY: 0, isOpen: endsOpen, opens: endsOpen })
    const end = endOf(start, isOpen)
    tell.select(isOpen || endsOpen ? props.date : keptIn(props.date, start, end), start, end)
    const from = shownFrom()
    ask(from, weeksLater(from, endsOpen ? 6 : 1))
    fetchDays(true)
  }

  function press({ clientX, clientY }: PointerEvent, fromBottom: number) {
    if (isBar()) return
    Object.assign(strip, {
      isDragging: true, dragDate: strip.startDate, direction: undefined, moveX: 0, moveY: 0, x: clientX, y: clientY,
      kept: strip.isOpen ? strip.kept : 0, isOnGrip: fromBottom <= gripHeight, isWheeling: false,
    })
  }
  function move({ clientX, clientY }: PointerEvent, width: number) {
    if (!strip.isDragging) return
    const [x, y] = [clientX - strip.x, clientY - strip.y]
    if (!strip.isOpen || strip.isOnGrip) strip.opens = y > 25 || (y >= -25 && strip.isOpen)
    if (!strip.direction) {
      if (Math.abs(y) > 6 && Math.abs(x) < 6) strip.direction = 'upDown'
      else if (Math.abs(x) > 6 && Math.abs(y) < 6 && !strip.isOpen && !strip.opens) strip.direction = 'sideways'
    }
    const weeks = width && Math.abs(x) > 0.15 * width ? -Math.sign(x) * Math.ceil(Math.abs(x) / width) : 0
    strip.startDate = strip.direction === 'sideways' ? weeksLater(strip.dragDate, weeks) : strip.dragDate
    strip.moveX = strip.direction === 'sideways' ? x : 0
    strip.moveY = strip.direction === 'upDown' ? y : 0
    fetchDays()
  }
  function release() {
    if (!strip.isDragging) return
    const { isOpen, opens, direction } = strip
    strip.isDragging = false
    // Without a direction there was no drag: the press counts as a click, which selects the day.
    if (direction) settle(isOpen && !opens ? sunday(props.date) : strip.startDate, isOpen, opens)
  }

  /** Opens the list of weeks, or closes it and shows the week of the selected day. */
  function toggle() {
    if (!isBar()) settle(strip.isOpen ? sunday(props.date) : strip.startDate, strip.isOpen, !strip.isOpen)
  }

  let wheelEnds: ReturnType<typeof setTimeout>
  function wheel({ deltaY }: WheelEvent) {
    if (!strip.isOpen || strip.isDragging || isBar()) return
    const weeks = Math.sign(deltaY) * Math.ceil(Math.abs(0.5 * deltaY / line))
    goTo(weeksLater(strip.startDate, weeks))
    strip.isWheeling = true
    clearTimeout(wheelEnds)
    wheelEnds = setTimeout(() => { strip.isWheeling = false }, 250)
    fetchDays(true)
  }
  onScopeDispose(() => clearTimeout(wheelEnds))

  /** Returns the total of a day in seconds. Entries that are being edited count with their unsaved times. */
  function totalOf(day: Date) {
    const known = strip.days.find(({ startDate }) => areSameDatesOnly(startDate, day))
    if (!strip.overrides.length) return known?.totalSec ?? 0
    const entries = [...known?.workLogs ?? []] as typeof strip.overrides
    for (const change of strip.overrides) {
      const index = entries.findIndex(({ id }) => (id ?? null) === (change.id ?? null))
      if (index >= 0) entries.splice(index, 1)
      if (areSameDatesOnly(new Date(change.startDate!), day)) entries.push(change)
    }
    return entries.reduce((total, { durationSec }) => total + (durationSec ?? 0), 0)
  }

  const weeks = computed(() => {
    const first = isList() ? shownFrom() : weeksLater(strip.dragDate, -1)
    return Array.from({ length: isList() ? 7 : 3 }, (_, week) => {
      const start = weeksLater(first, week)
      return {
        start, days: Array.from({ length: 7 }, (__, day) => addDays(start, day)),
        month: bearsName(start) ? firstOfTheMonth(start) : undefined,
      }
    })
  })

  return reactive({
    strip, weeks, totalOf, press, move, release, toggle, wheel, step, isBar, fetchDays,
    isList: computed(isList),
    height: computed(() => {
      const base = strip.isOpen ? openHeight : closedHeight
      return strip.isOnGrip || !strip.isOpen ? Math.max(closedHeight, base + strip.moveY) : base
    }),
    /** Vertical offset of the weeks in pixels. */
    shift: computed(() => (isList() ? scrolled() * Number(strip.isOpen) - above() * line - line : 0)),
    select: (day: Date) => tell.select(day, strip.startDate, endOf(strip.startDate, strip.isOpen)),
  })
}
