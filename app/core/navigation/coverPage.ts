import { backStack } from './backStack'
import { preparePageBefore } from './browserBack'
import { pullDownRefresh } from './pullDownRefresh'

/**
 * For what opens over the page: a step back closes it, and until then nobody pulls the page down.
 * Answers the function that ends this.
 */
export function coverPage(close: () => void) {
  const listener = { goBack: close, coversPage: true, doNotAutoRemoveListener: true }
  preparePageBefore()
  const resume = pullDownRefresh.pause()
  backStack.addListener(listener)
  return () => {
    backStack.removeListener(listener)
    resume()
  }
}
