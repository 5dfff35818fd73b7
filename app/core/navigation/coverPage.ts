import { backStack } from './backStack'
import { preparePageBefore } from './browserBack'
import { pullDownRefresh } from './pullDownRefresh'

/**
 * For everything that opens over the page, such as dialogs: a step back calls `close`, and pulling the page down doesn't refresh it.
 * Returns the function that ends this.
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
