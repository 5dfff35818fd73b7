import { computed, onBeforeUnmount, onMounted, shallowRef, watch, type Ref } from 'vue'
import { usePrinting } from '../../core/paper'

/** Up to here all rows stay, for searches in the page. */
const most = 250
/** Rows are drawn when they come so near, in pixels. */
const margin = 300
/** So long may new rows of a frame take, in milliseconds. */
const turn = 12

interface Rows {
  count: () => number
  /** How many stand there at once; the others follow frame by frame. */
  first: number
  /** Of each row that has been drawn. */
  heights?: number[]
  /** What the list may scroll in; else the window alone. */
  box?: Readonly<Ref<HTMLElement | null>>
}

/**
 * Which rows of a long list are drawn, and how much room the others take above and below them. Each frame draws only a few, so that
 * nothing waits for them: const near = nearSight(useTemplateRef('rows'), { count: () => lines.length, first: 25 })
 * The element `rows` has the drawn ones as its only children. Paper gets them all.
 */
export function nearSight(list: Readonly<Ref<HTMLElement | null>>, { count, first, heights = [], box }: Rows) {
  const sum = (from: number, to: number) => heights.slice(from, to).reduce((total, height) => total + height, 0)
  const around = (from: number, to: number) => ({ from, to, above: sum(0, from), below: sum(to, count()) })
  const near = shallowRef(around(0, Math.min(first, count())))
  const isPrinting = usePrinting()
  let frame = 0
  let later: ReturnType<typeof setTimeout>
  /** So many rows come in a frame: as many as this computer draws in a turn. */
  let step = 2
  let fresh = 0
  let began = 0

  function wanted(rows: number) {
    if (rows <= most) return [0, rows]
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
  /** What the rows between two places take; less than nothing for the way back. */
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
      // Most are as high as the middle one: the first may hold a long text.
      const usual = heights.toSorted((one, other) => one - other)[heights.length >> 1]
      while (heights.length < rows) heights.push(usual)
      near.value = around(from, to)
    }
    const [start, end] = wanted(rows)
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
    // They may have turned out lower than others.
    if (missing) ask()
  }
  /** After a frame, whose own work is then done: both at once would hold up whoever scrolls. */
  function ask() { frame ||= requestAnimationFrame(() => { later = setTimeout(draw) }) }

  // New rows are laid out at once: by the next frame, which paints them, that would be too much in one go.
  watch(near, () => {
    list.value?.getBoundingClientRect()
    if (fresh) step = Math.max(1, Math.min(step + 2, Math.round(fresh * turn / (performance.now() - began))))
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
    // That of any box around the list, too.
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
