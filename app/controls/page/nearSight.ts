import { onBeforeUnmount, onMounted, ref, type Ref } from 'vue'

/**
 * Whether a part of a long list is near what is seen. Once its height is known it may give way to an empty block:
 * const isNear = nearSight(useTemplateRef('block'), heights, index)
 */
export function nearSight(block: Readonly<Ref<HTMLElement | null>>, heights: number[], index: number) {
  const isNear = ref(!heights[index])
  let seen: IntersectionObserver | undefined
  onMounted(() => {
    const around = '1500px 0px'
    seen = new IntersectionObserver(([{ isIntersecting, boundingClientRect }]) => {
      // A height that is measured while the rows stand, before they go.
      if (isNear.value && boundingClientRect.height) heights[index] = boundingClientRect.height
      isNear.value = isIntersecting
    }, { rootMargin: around, scrollMargin: around } as IntersectionObserverInit)
    seen.observe(block.value!)
  })
  onBeforeUnmount(() => seen?.disconnect())
  return isNear
}
