import { computed, reactive, ref, watch } from 'vue'
import { analyticsService } from '../core/device/analytics'
import { phoneSections, type MenuEntry } from './menuSections'
import { openEntry } from './openEntry'
import { phoneActions } from './phoneActions'

interface Point { clientX: number, clientY: number }

/** Returns by how many sections a swipe moves: one for more than a quarter of the bar's width, two for more than three quarters. */
function sectionsSwiped(distance: number, width: number) {
  const steps = Math.abs(distance) > width * 3 / 4 ? 2 : Math.abs(distance) > width / 4 ? 1 : 0
  return distance < 0 ? steps : -steps
}

/** Controller of the phone bar. Its sections are side by side, and the user swipes from one to the next. */
export function phoneActionsBarController() {
  const sections = computed(phoneSections)
  const shown = computed(() => Math.max(0, sections.value.findIndex(({ section }) => section === phoneActions.section)))
  const shift = ref(0)
  let start: Point | undefined
  /** The finger has moved, so this is a swipe and not a tap on an entry. */
  const isSwiped = ref(false)

  const names = () => sections.value.flatMap(({ entries }) => entries.map(({ name }) => name)).join()
  watch(names, () => { phoneActions.active = undefined })

  function move(steps: number) {
    const index = Math.min(Math.max(shown.value + steps, 0), sections.value.length - 1)
    phoneActions.section = sections.value[index].section
    analyticsService.sendEvent('phone-action', phoneActions.section)
  }

  function press(point: Point) {
    start = point
    isSwiped.value = false
  }

  function drag({ clientX, clientY }: Point) {
    if (!start) return
    shift.value = clientX - start.clientX
    if (Math.abs(shift.value) > 4 || Math.abs(clientY - start.clientY) > 4) isSwiped.value = true
  }

  function release(width: number) {
    const steps = sectionsSwiped(shift.value, width)
    start = undefined
    shift.value = 0
    if (steps) move(steps)
  }

  function choose(section: typeof phoneActions.section, entry: MenuEntry) {
    Object.assign(phoneActions, { section, active: entry.name })
    openEntry(entry)
  }

  return reactive({ sections, shown, shift, isSwiped, move, press, drag, release, choose })
}
