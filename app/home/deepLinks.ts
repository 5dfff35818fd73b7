import { authPersistence } from '../core/device/authPersistence'
import { broadcast, raise } from '../core/events'
import { changeQuery, navigateTo } from '../core/navigation/navigation'
import { hasScreen, router } from '../core/navigation/router'
import { isSignedIn } from '../core/user/signedIn'
import { openAgenda, openFocusFromType } from '../focus/openFocus'

type Values = Record<string, string>

interface DeepLink {
  /** The parameters that make the link; without one of them it is none. */
  needs: string[]
  takes?: string[]
  open: (values: Values) => void
}

/** The kinds of push messages that open something of their own. */
const chatMessage = 0
const requestForProposal = 30

/** What links in mails, invitations and push messages ask of the home screen. */
const links: DeepLink[] = [
  {
    needs: ['createAccount'],
    open: ({ createAccount: email }) => { if (!isSignedIn()) broadcast('show-create-account', { email, fromInvite: true }) },
  },
  {
    needs: ['joinTeam'],
    // The way to an account may lead over another page, so the key is kept until it is answered.
    open({ joinTeam, createAccount }) {
      authPersistence.setValue('JoinTeam', joinTeam)
      if (isSignedIn()) broadcast('join-team')
      else if (!createAccount) broadcast('show-create-account', { fromInvite: true })
    },
  },
  {
    needs: ['autoSignIn'],
    takes: ['provider', 'password'],
    // With a password the user presses "Sign In": the link may be a stranger's, and lead into a stranger's account.
    open: ({ autoSignIn: email, provider, password }) => broadcast('show-log-in', { auto: !password, email, provider, password }),
  },
  // Another provider's sign-in came back without success.
  { needs: ['error'], open: ({ error }) => broadcast('show-log-in', { error }) },
  { needs: ['focusType', 'focusId'], open: ({ focusType, focusId }) => openFocusFromType(focusType, focusId) },
  {
    needs: ['agendaId'],
    takes: ['agendaDate'],
    open: ({ agendaId: id, agendaDate: date }) => { if (hasScreen('agenda')) openAgenda({ id, date }) },
  },
  { needs: ['openEventType'], takes: ['openUserId', 'openChannelId', 'openFeedClientId', 'openProjectId'], open: openMessage },
  { needs: ['godmode'], open: () => authPersistence.setGodMode(true) },
]

function openMessage({ openEventType, openUserId: userId, openChannelId: channelId, openFeedClientId, openProjectId }: Values) {
  const type = parseInt(openEventType)
  if (type !== chatMessage) {
    if (openProjectId) visit(`${type === requestForProposal ? 'lead-preview' : 'estimate'}/${openProjectId}`)
  } else if (openFeedClientId) {
    visit(`client-feed/${openFeedClientId}`)
  } else {
    raise('chat', { userId, channelId })
  }
}

const visit = (url: string) => { if (hasScreen(url)) navigateTo(url) }

/** Does what the address asks for and takes it out of there. Answers whether that was a way to an account. */
export function openDeepLinks() {
  const values = { ...router.currentRoute.value.query, ...window.takenFromAddress } as Values
  delete window.takenFromAddress
  for (const { needs, takes = [], open } of links.filter(({ needs }) => needs.every((name) => values[name]))) {
    for (const name of [...needs, ...takes]) changeQuery(name, null, false)
    // The screen finishes first.
    setTimeout(() => open(values))
  }
  return !!(values.createAccount || values.joinTeam || values.autoSignIn)
}
