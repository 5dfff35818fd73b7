import { computed, reactive, ref } from 'vue'
import { showError } from '../core/dialogs/errors'
import { showNotice } from '../core/dialogs/toasts'
import { underWait } from '../core/dialogs/waits'
import { addressParams } from '../core/navigation/addressParams'
import { navigateBack } from '../core/navigation/navigation'
import { useScreen } from '../core/navigation/screen'
import { createOnce } from '../core/records/createOnce'
import { askBeforeLeaving } from '../core/records/leaving'
import { res, type TextKey } from '../core/texts/texts'
import { wishService } from './wishService'

/**
 * Controller of a page to send one text. After sending, it returns to the previous screen. With `named`, the text starts with the subject
 * in the address (`meta`).
 */
export function wishController({ title, named }: { title: TextKey, named?: boolean }) {
  const back = useScreen({ title, back: () => navigateBack() })
  const { meta = '' } = addressParams()
  const once = createOnce()
  const text = ref('')
  let isSent = false
  askBeforeLeaving(() => !isSent && !!text.value.trim())

  async function send() {
    const body = named ? meta + text.value : text.value
    try {
      await underWait(() => once((requestKey) => wishService.postWish({ body }, requestKey), body))
      isSent = true
      back()
      showNotice(res('FORM.THANKYOU'))
    } catch (failure) {
      showError(failure, { retry: send })
    }
  }
  return reactive({ text, back, send, canSend: computed(() => !!text.value.trim()) })
}
