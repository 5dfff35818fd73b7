import { defineAsyncComponent, h, ref, type AsyncComponentLoader } from 'vue'
import { on } from './events'
import { shell } from './navigation/shell'
import { res, withTexts } from './texts/texts'
import { underWait } from './dialogs/waits'

/**
 * Returns a component that is loaded on first use and shows nothing until then. Pages that are printed wait for it.
 * With `saysLost`, a message is shown while the connection is lost.
 */
export function lazy(load: AsyncComponentLoader, { saysLost = false } = {}) {
  const isLost = ref(false)
  return defineAsyncComponent({
    loader: () => {
      const loadWithTexts = () => withTexts(load)
      return shell.preview ? underWait(loadWithTexts) : loadWithTexts()
    },
    delay: 0,
    loadingComponent: saysLost ? () => (isLost.value ? h('p', { class: 'empty', role: 'status' }, res('QV.NOINTERNET')) : null) : undefined,
    onError(_, retry, __, attempts) {
      // The first failure is not shown: most connections are back within a second.
      isLost.value = attempts > 1
      const timer = setTimeout(again, Math.min(attempts ** 2, 60) * 1000)
      const off = on('back-online', again)
      function again() {
        clearTimeout(timer)
        off()
        retry()
      }
    },
  })
}
