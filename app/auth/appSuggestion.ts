import { askDialog } from '../core/dialogs/dialogs'
import { res } from '../core/texts/texts'
import AppSuggestionView from './AppSuggestionView.vue'

/** Shows where to get the phone app. Answers whether the user would rather go on in the browser. */
export const suggestNativeApp = () => askDialog<true>(AppSuggestionView, { title: res('BD'), popupStyle: true })
