import { isVisible } from '../../model/accessRights'
import { settings } from '../core/settings'
import type { TextKey } from '../core/texts/texts'
import { getUserProfile } from '../core/user/profile'

const seesAccounts = () => isVisible(getUserProfile().accounts)

/** The pages of the settings, in their order; each is shown as soon as its view exists: bank-accounts/ is BankAccountsTab.vue. */
export const tabs: { name: string, label: TextKey, visible?: () => boolean }[] = [
  { name: 'team', label: 'SETTINGS.TEAM' },
  { name: 'payment', label: 'SETTINGS.PAYMENTACCOUNT' },
  { name: 'banking', label: 'SETTINGS.PLAID', visible: () => seesAccounts() && !!(settings.bankScript || settings.demoBank) },
  { name: 'calendar', label: 'SETTINGS.CALENDAR' },
  { name: 'bank-accounts', label: 'SETTINGS.ACCOUNTS', visible: seesAccounts },
  { name: 'categories', label: 'SETTINGS.TRANSCAT' },
  { name: 'openhours', label: 'SETTINGS.OPENHOURS' },
  { name: 'timeoff', label: 'SETTINGS.TIMEOFF' },
]
