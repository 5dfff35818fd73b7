import { onScopeDispose, ref, shallowRef } from 'vue'

/** While dragging, the list scrolls near the edges of the window: distance in pixels, and speed in pixels per second. */
const edge = 25
const speed = 1000

interface Options<Entry> {
  items: () => Entry[]
  /** The list element. Its entries have `data-id` and stand one below the other at equal distances. */
  list: () => HTMLElement | null
  /** Called with the new order, the moved entry, and the entry that is now directly before it. */
  moved: (order: Entry[], entry: Entry, before?: Entry) => void
}

/**
 * Sorts a list by touch, mouse or arrow keys:
 *   <button @pointerdown="start($event, job)" @keydown="step($event, job)">
 * While an entry is dragged, `held` is that entry, and `gap` the index where it would be dropped. `aside(index)` returns how many places
 * another entry moves to make room. The order itself only changes at the drop, which keeps dragging fast in a list of hundreds.
 */
export function sortByHand<Entry extends { id?: unknown }>({ items, list, moved }: Options<Entry>) {
  const held = shallowRef<Entry>()
  const gap = ref(0)
  let from = 0
  let end = () => {}
  onScopeDispose(() => end())

  function place(entry: Entry, index: number) {
    const others = items().filter(({ id }) => id !== entry.id)
    others.splice(index, 0, entry)
    moved(others, entry, others[index - 1])
  }

  function aside(index: number) {
    if (!held.value || index === from) return 0
    if (index > from) return index <= gap.value ? -1 : 0
    return index >= gap.value ? 1 : 0
  }

  function start(event: PointerEvent, entry: Entry) {
    if (event.button || held.value) return
    // Prevents selecting text, and scrolling on phones.
    event.preventDefault()
    const cards = [...list()!.querySelectorAll<HTMLElement>('[data-id]')]
    if (cards.length < 2) return
    const grip = event.currentTarget as HTMLElement
    const [first, second] = cards
    const height = second.offsetTop - first.offsetTop
    from = items().indexOf(entry)
    gap.value = from
    const card = cards[from]
    const top = () => list()!.getBoundingClientRect().top + first.offsetTop
    const startsAt = event.clientY - top()
    let { clientY: y } = event
    let frame = 0
    let last = performance.now()

    function follow(now: number) {
      if (!card.isConnected) return end()
      const direction = y < edge ? -1 : y > innerHeight - edge ? 1 : 0
      if (direction) window.scrollBy(0, direction * speed * Math.min(now - last, 50) / 1000)
      last = now
      const at = y - top()
      card.style.transform = `translateY(${at - startsAt}px)`
      // The gap moves on when the pointer passes the middle of a neighbour.
      const [lowest, highest] = [Math.ceil(at / height - 1.5), Math.ceil(at / height + 0.5) - 1]
      gap.value = Math.max(0, Math.min(Math.max(gap.value, lowest), highest, cards.length - 1))
      frame = requestAnimationFrame(follow)
    }
    const move = (next: PointerEvent) => {
      if (!held.value) {
        held.value = entry
        frame = requestAnimationFrame(follow)
      }
      y = next.clientY
    }
    const drop = () => {
      const isHeld = !!held.value
      end()
      if (isHeld) place(entry, gap.value)
    }
    const listening = new AbortController()
    end = () => {
      listening.abort()
      cancelAnimationFrame(frame)
      held.value = undefined
      card.style.transform = ''
    }
    grip.setPointerCapture(event.pointerId)
    grip.addEventListener('pointermove', move, listening)
    grip.addEventListener('pointerup', drop, listening)
    grip.addEventListener('pointercancel', () => end(), listening)
    window.addEventListener('keydown', ({ key }) => { if (key === 'Escape') end() }, listening)
  }

  function step(event: KeyboardEvent, entry: Entry) {
    const delta = { ArrowUp: -1, ArrowDown: 1 }[event.key]
    if (!delta) return
    event.preventDefault()
    const index = items().indexOf(entry) + delta
    if (index < 0 || index >= items().length) return
    place(entry, index)
  }

  return { held, gap, aside, start, step }
}
