import { askDialog } from '../core/dialogs/dialogs'
import { res } from '../core/texts/texts'
import CaptchaView from './CaptchaView.vue'

/** Asks whether a person is here. Answers the token that proves it, or nothing when the user closes the question. */
export const validateReCaptcha = () => askDialog<string>(CaptchaView, { title: res('BD'), popupStyle: true })
