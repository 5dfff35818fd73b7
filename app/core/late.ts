import { defineAsyncComponent, type AsyncComponentLoader } from 'vue'
import { framePainted } from './firstPaint'
import { shell } from './navigation/shell'
import { underWait } from './dialogs/waits'

/** A component that loads on first use: an empty block until then. Pages that are printed wait for it. */
export const late = (load: AsyncComponentLoader) => defineAsyncComponent({
  loader: () => {
    const loadLate = () => framePainted().then(load)
    return shell.preview ? underWait(loadLate) : loadLate()
  },
  delay: 0,
  // A connection that comes back within a moment is not worth a word.
  onError: (_, retry, fail, attempts) => (attempts < 3 ? setTimeout(retry, attempts * 1000) : fail()),
})
