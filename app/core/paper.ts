import { getCurrentInstance, onBeforeUnmount, onMounted } from 'vue'
import { pageState } from './pageState'

const state = pageState(() => ({ isPrinting: false }))

globalThis.addEventListener?.('beforeprint', () => { state.isPrinting = true })
globalThis.addEventListener?.('afterprint', () => { state.isPrinting = false })

/**
 * For components that show more on paper than on the screen: const isPrinting = usePrinting()
 * The component is updated during the event `beforeprint`, because Vue's own update would come too late for Firefox.
 */
export function usePrinting() {
  const component = getCurrentInstance()!
  const draw = () => component.update()
  onMounted(() => addEventListener('beforeprint', draw))
  onBeforeUnmount(() => removeEventListener('beforeprint', draw))
  return () => state.isPrinting
}
