import { onMounted, watch, type Ref } from 'vue'

/**
 * Synchronizes the scroll position of a list with the number of the row in view, in both directions. All rows have the same height.
 * Returns the listener for the list's scroll event.
 */
export function followScroll(list: Readonly<Ref<HTMLElement | null>>, height: number, row: Ref<number>) {
  const inFront = () => Math.round(list.value!.scrollTop / height)

  function show() {
    if (list.value && inFront() !== row.value) list.value.scrollTop = row.value * height
  }
  onMounted(show)
  watch(row, show, { flush: 'post' })

  return () => {
    if (inFront() !== row.value) row.value = inFront()
  }
}
