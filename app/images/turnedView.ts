import { onScopeDispose, ref } from 'vue'
import { nativeBridge } from '../core/device/nativeBridge'

/** 90 while the phone app is held upright: what is drawn there lies on its side, as long as the screen. */
export function turnedView() {
  const isTurned = () => nativeBridge.isApp() && innerWidth <= innerHeight
  const rotate = ref<0 | 90>(isTurned() ? 90 : 0)
  const follow = () => { rotate.value = isTurned() ? 90 : 0 }
  addEventListener('resize', follow)
  onScopeDispose(() => removeEventListener('resize', follow))
  return rotate
}
