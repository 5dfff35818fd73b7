import { nextTick, onScopeDispose, ref, shallowRef } from 'vue'

/** Near an edge of the window the list scrolls by itself. */
const edge = 25
const speed = 1000

interface Options<Entry> {
  items: () => Entry[]
  /** The list on the page; each of its entries that can be moved has `data-id`. */
  list: () => HTMLElement | null
  /** The new order, and what now stands directly before the entry. */
  moved: (order: Entry[], entry: Entry, before?: Entry) => void
}

/**
 * Moves the entries of a list by finger, mouse or arrow keys:
 *   <button @pointerdown="start($event, job)" @keydown="step($event, job)">
 * While one is held, `held` is that entry and `gap` its place among the others.
 */
export function sortByHand<Entry extends { id?: unknown }>({ items, list, moved }: Options<Entry>) {
  const held = shallowRef<Entry>()
  const gap = ref(0)
  let end = () => {}
  onScopeDispose(() => end())

  const cardOf = (entry: Entry) => list()!.querySelector<HTMLElement>(`[data-id="${entry.id}"]`)!

  function place(entry: Entry, index: number) {
    const others = items().filter(({ id }) => id !== entry.id)
    others.splice(index, 0, entry)
    moved(others, entry, others[index - 1])
  }

  function start(event: PointerEvent, entry: Entry) {
    if (event.button || held.value) return
    // Text would be marked, and a phone would scroll.
    event.preventDefault()
    const card = cardOf(entry)
    const offset = event.clientY - card.getBoundingClientRect().top
    let { clientY: y } = event
    let frame = 0
    let last = performance.now()
    gap.value = items().indexOf(entry)

    function follow(now: number) {
      const direction = y < edge ? -1 : y > innerHeight - edge ? 1 : 0
      if (direction) window.scrollBy(0, direction * speed * Math.min(now - last, 50) / 1000)
      last = now
      const middles = Array.from(list()!.querySelectorAll('[data-id]')).filter((one) => one !== card).map((one) => {
        const { top, height } = one.getBoundingClientRect()
        return top + height / 2
      })
      gap.value = middles.filter((middle) => middle < y).length
      card.style.top = `${y - offset - list()!.getBoundingClientRect().top}px`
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
    const key = (press: KeyboardEvent) => { if (press.key === 'Escape') end() }
    end = () => {
      cancelAnimationFrame(frame)
      held.value = undefined
      card.style.top = ''
      window.removeEventListener('pointermove', move)
      window.removeEventListener('pointerup', drop)
      window.removeEventListener('pointercancel', end)
      window.removeEventListener('keydown', key)
    }
    window.addEventListener('pointermove', move)
    window.addEventListener('pointerup', drop)
    window.addEventListener('pointercancel', end)
    window.addEventListener('keydown', key)
  }

  async function step(event: KeyboardEvent, entry: Entry) {
    const delta = { ArrowUp: -1, ArrowDown: 1 }[event.key]
    if (!delta) return
    event.preventDefault()
    const index = items().indexOf(entry) + delta
    if (index < 0 || index >= items().length) return
    const grip = event.currentTarget as HTMLElement
    place(entry, index)
    // An element that moves on the page loses the focus.
    await nextTick()
    grip.focus()
  }

  return { held, gap, start, step }
}
