import { computed, onBeforeUnmount, onMounted, shallowRef, watch, type Ref } from 'vue'
import { usePrinting } from '../../core/paper'

/** Lists with up to this many rows keep all of them in the page, so that the browser's search finds them. */
const alwaysRendered = 250
/** How close to the visible area rows are rendered, in pixels. */
const margin = 300
/** Time budget for adding rows in one frame, in milliseconds. */
const frameBudget = 12

interface Rows {
  count: () => number
  /** How many rows are rendered at first. The others follow frame by frame. */
  first: number
  /** The height of each row that has been rendered. */
  heights?: number[]
  /** An element in which the list scrolls. Without it, only the window scrolls. */
  box?: Readonly<Ref<HTMLElement | null>>
}

/**
 * Renders only the rows of a long list that are near the visible area, and calculates the space for the others above and below.
 * Each frame adds only a few rows, so that the page stays fast:
 * const near = nearSight(useTemplateRef('rows'), { count: () => lines.length, first: 25 })
 * The element `rows` must contain the rendered rows and nothing else. For printing, all rows are rendered.
 */
export function nearSight(list: Readonly<Ref<HTMLElement | null>>, { count, first, heights = [], box }: Rows) {
  const sum = (from: number, to: number) => heights.slice(from, to).reduce((total, height) => total + height, 0)
  const around = (from: number, to: number) => ({ from, to, above: sum(0, from), below: sum(to, count()) })
  const near = shallowRef(around(0, Math.min(first, count())))
  const isPrinting = usePrinting()
  let frame = 0
  let later: ReturnType<typeof setTimeout>
  /** How many rows are added in one frame. Adapts to the speed of the computer. */
  let step = 2
  let fresh = 0
  let began = 0

  function neededRange(rows: number) {
    if (rows <= alwaysRendered) return [0, rows]
    const { top: start = 0, bottom = innerHeight } = box?.value?.getBoundingClientRect() ?? {}
    const [above, below] = [Math.max(start, 0) - margin, Math.min(bottom, innerHeight) + margin]
    let top = list.value!.firstElementChild!.getBoundingClientRect().top
    let { from } = near.value
    while (from && top > above) top -= heights[--from]
    while (from < rows - 1 && top + heights[from] < above) top += heights[from++]
    let to = from
    while (to < rows && top <= below) top += heights[to++]
    return to > from ? [from, to] : [near.value.from, near.value.to]
  }
  /** Returns the height of the rows between two indexes, negative if `to` is before `from`. */
  const between = (from: number, to: number) => (from < to ? sum(from, to) : -sum(to, from))

  function draw() {
    frame = 0
    if (isPrinting()) return
    let { from, to } = near.value
    const drawn = [...list.value?.children ?? []]
    if (!drawn.length) return
    drawn.forEach((row, i) => { heights[from + i] = row.getBoundingClientRect().height })
    const rows = count()
    if (heights.length < rows) {
      // The median is the best estimate for other rows: the first one may contain a long text.
      const usual = heights.toSorted((one, other) => one - other)[heights.length >> 1]
      while (heights.length < rows) heights.push(usual)
      near.value = around(from, to)
    }
    const [start, end] = neededRange(rows)
    if (to <= start || from >= end) from = to = start
    from = Math.max(from, start)
    to = Math.min(to, end)
    const missing = end - to + from - start
    if (!missing && from === near.value.from && to === near.value.to) return
    began = performance.now()
    fresh = Math.min(step, missing)
    const after = Math.min(fresh, end - to)
    to += after
    from -= fresh - after
    const { above, below } = near.value
    near.value = { from, to, above: above + between(near.value.from, from), below: below + between(to, near.value.to) }
    // The new rows may be lower than expected, so that there is room for more.
    if (missing) ask()
  }
  /** Calls draw() after the next frame. During the frame, it would slow down the scrolling. */
  function ask() { frame ||= requestAnimationFrame(() => { later = setTimeout(draw) }) }

  // Forces the layout of new rows right now. Together with painting, it would take too long in the next frame.
  watch(near, () => {
    list.value?.getBoundingClientRect()
    if (fresh) step = Math.max(1, Math.min(step + 2, Math.round(fresh * frameBudget / (performance.now() - began))))
    fresh = 0
  }, { flush: 'post' })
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
    // `capture` also reports the scrolling of any element around the list.
    document.addEventListener('scroll', ask, { capture: true, passive: true, signal })
    addEventListener('resize', ask, { signal })
    addEventListener('afterprint', ask, { signal })
  })
  onBeforeUnmount(() => {
    cancelAnimationFrame(frame)
    clearTimeout(later)
    listening.abort()
  })
  return computed(() => (isPrinting() ? around(0, count()) : near.value))
}
