import { askDialog } from '../core/dialogs/dialogs'
import { res } from '../core/texts/texts'
import AppSuggestionView from './AppSuggestionView.vue'

/** Shows where to get the phone app. Returns whether the user prefers to continue in the browser. */
export const suggestNativeApp = () => askDialog<true>(AppSuggestionView, { title: res('BD'), popupStyle: true })
