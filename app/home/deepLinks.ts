import { authPersistence } from '../core/device/authPersistence'
import { broadcast, raise } from '../core/events'
import { changeQuery, navigateTo } from '../core/navigation/navigation'
import { hasScreen, router } from '../core/navigation/router'
import { isSignedIn } from '../core/user/signedIn'
import { openAgenda, openFocusFromType } from '../focus/openFocus'

type Values = Record<string, string>

interface DeepLink {
  /** Parameters that must all be in the address. */
  needs: string[]
  takes?: string[]
  open: (values: Values) => void
}

/** Kinds of push messages that open a screen of their own. */
const chatMessage = 0
const requestForProposal = 30

/** Links in mails, invitations and push messages that the home screen handles. */
const links: DeepLink[] = [
  {
    needs: ['createAccount'],
    open: ({ createAccount: email }) => { if (!isSignedIn()) broadcast('show-create-account', { email, fromInvite: true }) },
  },
  {
    needs: ['joinTeam'],
    // Creating an account can lead to another page, so the key is stored until the invitation has been answered.
    open({ joinTeam, createAccount }) {
      authPersistence.setValue('JoinTeam', joinTeam)
      if (isSignedIn()) broadcast('join-team')
      else if (!createAccount) broadcast('show-create-account', { fromInvite: true })
    },
  },
  {
    needs: ['autoSignIn'],
    takes: ['provider', 'password'],
    // With a password, users must press "Sign In" themselves: a stranger's link could sign them in to the stranger's account.
    open: ({ autoSignIn: email, provider, password }) => broadcast('show-log-in', { auto: !password, email, provider, password }),
  },
  // The link leads to a page for members.
  { needs: ['signInFor'], open: ({ signInFor: returnUrl }) => broadcast('show-log-in', { returnUrl }) },
  // The sign-in with an external provider has failed.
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

/** Handles the links in the address, and removes their parameters. Returns whether one of them leads to an account. */
export function openDeepLinks() {
  const values = { ...router.currentRoute.value.query, ...window.takenFromAddress } as Values
  delete window.takenFromAddress
  for (const { needs, takes = [], open } of links.filter(({ needs }) => needs.every((name) => values[name]))) {
    for (const name of [...needs, ...takes]) changeQuery(name, null, false)
    // Runs after the screen has been created.
    setTimeout(() => open(values))
  }
  return !!(values.createAccount || values.joinTeam || values.autoSignIn)
}
