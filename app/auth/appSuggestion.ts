import { showDialog } from '../core/dialogs/dialogs'
import { res } from '../core/texts/texts'
import AppSuggestionFooter from './AppSuggestionFooter.vue'
import AppSuggestionView from './AppSuggestionView.vue'

/** Shows where to get the phone app; whoever would rather go on in the browser does so by `ignore`. */
export function suggestNativeApp(ignore: () => void) {
  showDialog({ title: res('BD'), popupStyle: true, model: { ignore }, content: AppSuggestionView, footer: AppSuggestionFooter })
}
