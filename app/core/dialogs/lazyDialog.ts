import type { Component } from 'vue'
import { withTexts } from '../texts/texts'
import { askDialog } from './dialogs'
import { showError } from './errors'
import { underWait } from './waits'

/** Like `askDialog`, for a view that is loaded on first use: askLazyDialog(() => import('./Notes.vue'), { title }) */
export async function askLazyDialog<Answer>(load: () => Promise<{ default: Component }>, request: Parameters<typeof askDialog>[1]) {
  try {
    const { default: view } = await underWait(() => withTexts(load))
    return await askDialog<Answer>(view, request)
  } catch (failure) {
    showError(failure)
    return undefined
  }
}
