import { askDialog } from '../core/dialogs/dialogs'
import { res } from '../core/texts/texts'
import CaptchaView from './CaptchaView.vue'

/** Shows a captcha. Returns the token of the solved captcha, or nothing if the user closes it. */
export const validateReCaptcha = () => askDialog<string>(CaptchaView, { title: res('BD'), popupStyle: true })
