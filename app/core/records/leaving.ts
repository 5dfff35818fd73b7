import { onScopeDispose } from 'vue'
import { confirm, quitPageConfirm } from '../dialogs/messages'
import { underWait } from '../dialogs/waits'
import { beforeLeave } from '../navigation/router'
import { getMessageFromRes } from '../requests/serverErrorText'
import { res } from '../texts/texts'

/** For what saves itself: leaving waits until all is stored. When something can't be, the user reads why and decides. */
export function leaveWhenSaved(save: () => Promise<unknown>) {
  beforeLeave(() => underWait(save).then(() => true, (failure) => confirm({
    caption: res('ERROR.CAPTION'), msg: `${getMessageFromRes(failure)}<br><br>${res('BD.CHANGECONFIRM')}`, yesText: 'BD.LEAVE', noText: 'BD.STAY',
  })))
}

/** For what has a button "Save": leaving with changes asks, and so does the browser before it closes or reloads the page. */
export function askBeforeLeaving(isChanged: () => boolean) {
  beforeLeave(() => !isChanged() || quitPageConfirm())
  askBeforeClosing(isChanged)
}

/** For a dialog, which asks by itself when it is closed: the browser asks before it closes or reloads the page. */
export function askBeforeClosing(isChanged: () => boolean) {
  const close = (event: Event) => { if (isChanged()) event.preventDefault() }
  globalThis.addEventListener?.('beforeunload', close)
  onScopeDispose(() => globalThis.removeEventListener?.('beforeunload', close))
}
