import { authPersistence } from '../../core/device/authPersistence'
import type { TextKey } from '../../core/texts/texts'

interface Bubble {
  text: TextKey
  /** Its button: to the team, or to what a business needs to take cards. */
  offers?: 'team' | 'cards'
  /** It is about inviting others. */
  invites?: true
}

/** What introduces a screen, by its name. */
export const helpBubbles = {
  jobs: { text: 'HB.JOBS' },
  conversations: { text: 'HB.CONVERSATIONS', offers: 'team', invites: true },
  projects: { text: 'HB.PROJECTS' },
  focus: { text: 'HB.FOCUS' },
  clients: { text: 'HB.CLIENTS' },
  estimates: { text: 'HB.ESTIMATES' },
  invoices: { text: 'HB.INVOICES', offers: 'cards' },
  products: { text: 'HB.PRODUCTS' },
  'contract-select': { text: 'HB.CONTRACTSELECT' },
  transactions: { text: 'HB.TRANSACTIONS', offers: 'cards' },
  'manage-accounts': { text: 'HB.MANAGEACCOUNTS' },
  mileages: { text: 'HB.MILEAGES' },
  payments: { text: 'HB.PAYMENTS', offers: 'cards' },
  permalink: { text: 'HB.PERMALINK' },
  businessinfo: { text: 'HB.BUSINESSINFO' },
  usersteams: { text: 'HB.USERSANDTEAMS', invites: true },
  contacts: { text: 'HB.CONTACTS' },
  qbemployees: { text: 'HB.QBEMPLOYEES', offers: 'team' },
  banking: { text: 'HB.BANKING' },
  showroom: { text: 'HB.SHOWROOM' },
  'project-props': { text: 'HB.PROJECTPROPS' },
  'project-backlog': { text: 'HB.PROJECTBACKLOG' },
  'project-manage': { text: 'HB.PROJECTMANAGE' },
  'project-report': { text: 'HB.PROJECTREPORT' },
} satisfies Record<string, Bubble>
export type BubbleName = keyof typeof helpBubbles
export const bubbleOf = (name: BubbleName): Bubble => helpBubbles[name]

const all = 'help-bubble-hide-all'
const cards = 'help-bubble-cc-payment-enabled'
const own = (name: string) => `help-bubble-hide-${name}`
/** Flags come back from the device as text. */
const isSet = (key: string) => ['1', 'true'].includes(String(authPersistence.getValue(key)))

/** Which bubbles this device shows. A bubble that is on the screen stays as it is. */
export const helpBubbleRegistry = {
  isHidden: (name: BubbleName) => isSet(all) || isSet(own(name)),
  hide: (name: BubbleName) => authPersistence.setValue(own(name), true),
  hideAll: () => authPersistence.setValue(all, 1),
  showAll() {
    for (const key of [all, cards, ...Object.keys(helpBubbles).map(own)]) authPersistence.setValue(key, 0)
  },
  /** The business takes cards: nobody has to be led there any more. */
  ccPaymentEnabled: () => authPersistence.setValue(cards, true),
  getCcPaymentEnabled: () => isSet(cards),
}
