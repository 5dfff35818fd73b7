// @vitest-environment jsdom
import { expect, test, vi } from 'vitest'
import { createApp, h, nextTick, reactive } from 'vue'
import { backStack, bindGoBack } from '../../core/navigation/backStack'
import BackButton from './BackButton.vue'

// A leftover listener of the button would not show in these counts, only after unmounting: it
// would take the last goBack() from the editor or leave any() true.
test('a new backUniqueId puts the arrow before listeners that were added since, and it has only one listener', async () => {
  const back = vi.fn()
  const props = reactive({ backUniqueId: 1, onBack: back })
  const app = createApp(() => h(BackButton, props))
  app.mount(document.createElement('div'))
  const editor = vi.fn()
  bindGoBack(editor)

  props.backUniqueId = 2
  // Vue passes on the changed prop in its next update; until then the editor's listener is the
  // newer one.
  await nextTick()
  backStack.goBack()
  backStack.goBack()
  expect([back.mock.calls.length, editor.mock.calls.length]).toEqual([2, 0])

  app.unmount()
  backStack.goBack()
  expect([editor.mock.calls.length, backStack.any()]).toEqual([1, false])
})
