import { showDialog } from '../core/dialogs/dialogs'
import { res } from '../core/texts/texts'
import CaptchaView from './CaptchaView.vue'

/** Asks whether a person is here. Answers the token that proves it, or nothing when the user closes the question. */
export function validateReCaptcha() {
  return new Promise<string | undefined>((answer) => {
    showDialog({ title: res('BD'), popupStyle: true, model: { answer }, content: CaptchaView, onClosed: () => answer(undefined) })
  })
}
