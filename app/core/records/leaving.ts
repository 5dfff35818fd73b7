import { onScopeDispose } from 'vue'
import { useDialog } from '../dialogs/dialogs'
import { confirm, quitPageConfirm } from '../dialogs/messages'
import { underWait } from '../dialogs/waits'
import { beforeLeave } from '../navigation/router'
import { getMessageFromRes } from '../http/serverErrorText'
import { res } from '../texts/texts'

/** For what saves itself: leaving waits until all is stored. When something can't be, the user reads why and decides. */
export function leaveWhenSaved(save: () => Promise<unknown>) {
  beforeLeave(() => underWait(save).then(() => true, (failure) => confirm({
    caption: res('ERROR.CAPTION'), msg: `${getMessageFromRes(failure)}<br><br>${res('BD.CHANGECONFIRM')}`, yesText: 'BD.LEAVE', noText: 'BD.STAY',
  })))
}

/** For a screen with a button "Save": leaving with changes asks, and so does the browser before it closes or reloads the page. */
export function askBeforeLeaving(isChanged: () => boolean) {
  beforeLeave(() => !isChanged() || quitPageConfirm())
  askBeforeReload(isChanged)
}

/** The same for the view of a dialog. */
export function askBeforeClosing(isChanged: () => boolean) {
  useDialog().canClose = () => !isChanged() || quitPageConfirm()
  askBeforeReload(isChanged)
}

/** Whether a form holds something else than at first: askBeforeClosing(changeOf(() => edited)) */
export function changeOf(read: () => unknown) {
  const before = JSON.stringify(read())
  return () => JSON.stringify(read()) !== before
}

/** For what a step back keeps, and a reload doesn't. */
export const askBeforeReload = (isChanged: () => boolean) => onScopeDispose(holdPage(isChanged))

/** The browser asks before it closes or reloads the page, until the answered function is called: for what is on its way to the server. */
export function holdPage(isHeld = () => true) {
  const close = (event: Event) => { if (isHeld()) event.preventDefault() }
  globalThis.addEventListener?.('beforeunload', close)
  return () => globalThis.removeEventListener?.('beforeunload', close)
}
