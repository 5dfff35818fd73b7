import type { TextKey } from '../core/texts/texts'

/** The pages of the settings, in their order; each is shown as soon as its view exists: bank-accounts/ is BankAccountsTab.vue. */
export const tabs: { name: string, label: TextKey }[] = [
  { name: 'payment', label: 'SETTINGS.PAYMENTACCOUNT' },
  { name: 'calendar', label: 'SETTINGS.CALENDAR' },
  { name: 'openhours', label: 'SETTINGS.OPENHOURS' },
  { name: 'timeoff', label: 'SETTINGS.TIMEOFF' },
]
