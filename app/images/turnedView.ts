import { onScopeDispose, ref } from 'vue'
import { nativeBridge } from '../core/device/nativeBridge'

/** Returns a ref: 90 while the phone app is held upright, else 0. By it, the drawing editor rotates wide pictures to fill the screen. */
export function turnedView() {
  const isTurned = () => nativeBridge.isApp() && innerWidth <= innerHeight
  const rotate = ref<0 | 90>(isTurned() ? 90 : 0)
  const follow = () => { rotate.value = isTurned() ? 90 : 0 }
  addEventListener('resize', follow)
  onScopeDispose(() => removeEventListener('resize', follow))
  return rotate
}
