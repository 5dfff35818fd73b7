import { showToast } from '../core/toasts'
import SignInToastView from './SignInToastView.vue'

/** Tells a guest who has entered something that an account keeps it. */
export const showPleaseLogIn = () => showToast(SignInToastView)
