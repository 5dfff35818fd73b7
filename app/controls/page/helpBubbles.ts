import { authPersistence } from '../../core/device/authPersistence'
import type { TextKey } from '../../core/texts/texts'

interface Bubble {
  text: TextKey
  /** The button below the text: it leads to the team, or to the settings for card payments. */
  offers?: 'team' | 'cards'
  /** The text is about inviting others. Users who may not do that don't see it. */
  invites?: true
}

/** The texts that introduce a screen, by name. */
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
/** Returns whether a flag is set. Flags are stored as text. */
const isSet = (key: string) => ['1', 'true'].includes(String(authPersistence.getValue(key)))

/** Stores on this device which bubbles are hidden. A bubble that is already shown doesn't react to changes. */
export const helpBubbleRegistry = {
  isHidden: (name: BubbleName) => isSet(all) || isSet(own(name)),
  hide: (name: BubbleName) => authPersistence.setValue(own(name), true),
  hideAll: () => authPersistence.setValue(all, 1),
  showAll() {
    for (const key of [all, cards, ...Object.keys(helpBubbles).map(own)]) authPersistence.setValue(key, 0)
  },
  /** Notes that the business accepts cards, so that bubbles don't offer to set this up. */
  ccPaymentEnabled: () => authPersistence.setValue(cards, true),
  getCcPaymentEnabled: () => isSet(cards),
}
