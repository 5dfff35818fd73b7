import { computed, onBeforeUnmount, onMounted, shallowRef, watch, type Ref } from 'vue'
import { usePrinting } from '../../core/paper'

/** Up to here all rows stay, for searches in the page. */
const most = 250
/** Rows are drawn when they come so near, in pixels. */
const margin = 300

interface Rows {
  count: () => number
  /** How many stand there at once; the others follow frame by frame. */
  first: number
  /** Of each row that has been drawn. */
  heights?: number[]
}

/**
 * Which rows of a long list are drawn, and how much room the others take above and below them. Each frame draws only a few, so that
 * nothing waits for them: const near = nearSight(useTemplateRef('rows'), { count: () => lines.length, first: 25 })
 * The element `rows` has the drawn ones as its only children. Paper gets them all.
 */
export function nearSight(list: Readonly<Ref<HTMLElement | null>>, { count, first, heights = [] }: Rows) {
  const sum = (from: number, to: number) => heights.slice(from, to).reduce((total, height) => total + height, 0)
  const around = (from: number, to: number) => ({ from, to, above: sum(0, from), below: sum(to, count()) })
  const near = shallowRef(around(0, Math.min(first, count())))
  const isPrinting = usePrinting()
  let frame = 0
  let step = 0
  let lastStep = 0

  function wanted(rows: number) {
    if (rows <= most) return [0, rows]
    let bottom = list.value!.firstElementChild!.getBoundingClientRect().top - near.value.above
    const end = innerHeight + margin
    let [from, to] = [-1, 0]
    for (let row = 0; row < rows; row++) {
      const top = bottom
      bottom += heights[row]
      if (bottom < -margin || top > end) continue
      if (from < 0) from = row
      to = row + 1
    }
    return from < 0 ? [near.value.from, near.value.to] : [from, to]
  }

  function draw(now: number) {
    frame = 0
    if (isPrinting()) return
    let { from, to } = near.value
    const drawn = [...list.value?.children ?? []]
    if (!drawn.length) return
    drawn.forEach((row, i) => { heights[from + i] = row.getBoundingClientRect().height })
    const rows = count()
    // Most are as high as their neighbours.
    while (heights.length < rows) heights.push(heights[from])
    const [start, end] = wanted(rows)
    if (to <= start || from >= end) from = to = start
    from = Math.max(from, start)
    to = Math.min(to, end)
    const missing = end - to + from - start
    // As long as frames come in time, each draws some more rows than the last.
    step = now - lastStep < 24 ? step + 2 : 2
    lastStep = missing ? now : 0
    const below = Math.min(step, end - to)
    to += below
    from -= Math.min(step - below, from - start)
    near.value = around(from, to)
    if (missing > step) ask()
  }
  function ask() { frame ||= requestAnimationFrame(draw) }

  watch(count, (now) => {
    heights.length = Math.min(heights.length, now)
    const { from, to } = near.value
    near.value = from < now ? around(from, Math.min(now, Math.max(to, first))) : around(0, Math.min(first, now))
    ask()
  })
  const listening = new AbortController()
  const { signal } = listening
  onMounted(() => {
    ask()
    // That of any box around the list, too.
    document.addEventListener('scroll', ask, { capture: true, passive: true, signal })
    addEventListener('resize', ask, { signal })
    addEventListener('afterprint', ask, { signal })
  })
  onBeforeUnmount(() => {
    cancelAnimationFrame(frame)
    listening.abort()
  })
  return computed(() => (isPrinting() ? around(0, count()) : near.value))
}
