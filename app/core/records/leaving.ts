import { onScopeDispose } from 'vue'
import { useDialog } from '../dialogs/dialogs'
import { confirm, quitPageConfirm } from '../dialogs/messages'
import { underWait } from '../dialogs/waits'
import { beforeLeave } from '../navigation/router'
import { getMessageFromRes } from '../http/serverErrorText'
import { res } from '../texts/texts'

/** For screens without a "Save" button: leaving waits for `save`. If that fails, the user sees the reason and can stay or leave. */
export function leaveWhenSaved(save: () => Promise<unknown>) {
  beforeLeave(() => underWait(save).then(() => true, (failure) => confirm({
    caption: res('ERROR.CAPTION'), msg: `${getMessageFromRes(failure)}<br><br>${res('BD.CHANGECONFIRM')}`, yesText: 'BD.LEAVE', noText: 'BD.STAY',
  })))
}

/** For screens with a "Save" button: asks before unsaved changes are lost, also when the page is closed or reloaded. */
export function askBeforeLeaving(isChanged: () => boolean) {
  beforeLeave(() => !isChanged() || quitPageConfirm())
  askBeforeReload(isChanged)
}

/** Like askBeforeLeaving, for the view of a dialog. */
export function askBeforeClosing(isChanged: () => boolean) {
  useDialog().canClose = () => !isChanged() || quitPageConfirm()
  askBeforeReload(isChanged)
}

/** Returns a function that tells whether a form has changed since this call: askBeforeClosing(changeOf(() => edited)) */
export function changeOf(read: () => unknown) {
  const before = JSON.stringify(read())
  return () => JSON.stringify(read()) !== before
}

/** While `isChanged` returns true, the browser asks before it closes or reloads the page. */
export const askBeforeReload = (isChanged: () => boolean) => onScopeDispose(holdPage(isChanged))

/** Makes the browser ask before it closes or reloads the page, until the returned function is called. For uploads and the like. */
export function holdPage(isHeld = () => true) {
  const close = (event: Event) => { if (isHeld()) event.preventDefault() }
  globalThis.addEventListener?.('beforeunload', close)
  return () => globalThis.removeEventListener?.('beforeunload', close)
}
