import { getCurrentInstance, onBeforeUnmount, onMounted } from 'vue'
import { pageState } from './pageState'

const state = pageState(() => ({ isPrinting: false }))

globalThis.addEventListener?.('beforeprint', () => { state.isPrinting = true })
globalThis.addEventListener?.('afterprint', () => { state.isPrinting = false })

/**
 * For a component that shows more on paper than on the screen: const isPrinting = usePrinting()
 * It is drawn before `beforeprint` ends: Firefox prints what stands there then, and Vue by itself draws a moment later.
 */
export function usePrinting() {
  const component = getCurrentInstance()!
  const draw = () => component.update()
  onMounted(() => addEventListener('beforeprint', draw))
  onBeforeUnmount(() => removeEventListener('beforeprint', draw))
  return () => state.isPrinting
}
