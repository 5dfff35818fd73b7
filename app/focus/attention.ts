import { computed, reactive } from 'vue'
import type { FocusItem } from '../../model/focus'
import type { Answer } from '../core/http/answer'
import { authPersistence } from '../core/device/authPersistence'
import { broadcast, on } from '../core/events'
import { userState } from '../core/pageState'
import { getMessageFromRes } from '../core/http/serverErrorText'
import { getUserProfile } from '../core/user/profile'
import { isSignedIn } from '../core/user/signedIn'
import { res } from '../core/texts/texts'
import { focusService } from './focusService'
import { isOfUse } from './openFocus'

const unknown = () => ({ items: [] as FocusItem[], isLoaded: false, failure: undefined as Answer | undefined })

/** What the server said last. A failure leaves the entries that were there. */
const answer = userState(unknown)

const items = computed(() => [...welcome(), ...answer.items.filter(isOfUse)])
const isLoaded = computed(() => answer.isLoaded || !isSignedIn())

const attention = reactive({
  items,
  isLoaded,
  hasChatMessages: computed(() => items.value.some(({ focusType }) => focusType === 'chat-msg')),
  /** What there is to say beside the entries, or in their place. */
  note: computed(() => {
    if (answer.failure) return getMessageFromRes(answer.failure)
    if (!isLoaded.value) return res('QV.LOADING')
    return items.value.length ? undefined : res('QV.NONOTIF')
  }),
})

/** The first step of who has no business yet; where it can't be taken, a greeting that says what this list is for. */
function welcome(): FocusItem[] {
  if (getUserProfile().businessId || authPersistence.getShowroomId()) return []
  const entry = { focusType: 'welcome', title: res('WELCOME.TITLE'), date: authPersistence.getFirstStartDate() }
  const step = isSignedIn() ? 'WELCOME.MSG2' : 'WELCOME.MSG1'
  return [{ ...entry, msg: res(isOfUse(entry) ? step : 'WELCOME.READY') }]
}

let timer: ReturnType<typeof setInterval> | undefined
let newest = 0

/** The attention list. From its first reader on, the server is asked every minute while somebody is signed in. */
export function useAttention() {
  if (!timer) {
    // Who has put away the question to sign in again is not asked every minute.
    const lookAgain = () => answer.failure?.status !== 401 && look()
    timer = setInterval(lookAgain, 60_000)
    // A phone that comes out of a pocket does not show the morning for another minute.
    globalThis.document?.addEventListener('visibilitychange', () => { if (!document.hidden) lookAgain() })
    refresh()
  }
  return attention
}

const timers = () => answer.items.filter(({ focusType }) => focusType === 'worklog-in-progress').map(({ id, lastPauseDate }) => [id, lastPauseDate]).join()

/** Who clocks in or pauses on a phone sees it at a desk whose timesheet was open before. */
async function look() {
  const before = timers()
  await refresh()
  if (timers() !== before) broadcast('timesheet/changed')
}

async function refresh() {
  // Voids what is on its way, which may be for somebody who has left.
  const mine = ++newest
  if (!timer || !isSignedIn()) return
  const news = await focusService.getFocus().then(
    (items) => ({ items, isLoaded: true, failure: undefined }),
    // A background request: the list says what went wrong, and the next minute tries again.
    (failure) => ({ isLoaded: true, failure }),
  )
  if (mine === newest) Object.assign(answer, news)
}

on('refresh-focused', refresh)
on('refresh', refresh)
on('back-online', refresh)
on('login-changed', (change) => {
  if (!change?.noClear) Object.assign(answer, unknown())
  refresh()
})
