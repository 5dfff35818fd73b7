import { isVisible } from '../../model/accessRights'
import type { TextKey } from '../core/texts/texts'
import { getUserProfile } from '../core/user/profile'

const seesAccounts = () => isVisible(getUserProfile().accounts)

interface Tab {
  name: string
  label: TextKey
  visible?: () => boolean
  /** Also opens without an account. */
  forGuests?: boolean
}

/** The settings pages, in the groups of their menu. The name leads to the view: `bank-accounts` is BankAccountsTab.vue. */
export const tabs: Tab[][] = [
  [
    { name: 'business', label: 'SETTINGS.BUSINESSINFO' },
    { name: 'user', label: 'SETTINGS.USERINFO' },
    { name: 'profile', label: 'SETTINGS.PROFILE' },
    { name: 'team', label: 'SETTINGS.TEAM' },
  ],
  [
    { name: 'template', label: 'SETTINGS.STYLE' },
    { name: 'tax', label: 'SETTINGS.TAX' },
    { name: 'units', label: 'SETTINGS.UNITS' },
    { name: 'contracts', label: 'SETTINGS.CONTRACTS' },
  ],
  [
    { name: 'payment', label: 'SETTINGS.PAYMENTACCOUNT' },
    { name: 'banking', label: 'SETTINGS.PLAID', visible: () => seesAccounts() && !!getUserProfile().hasBanks },
    { name: 'quickbooks', label: 'SETTINGS.QUICKBOOKS', forGuests: true },
    { name: 'calendar', label: 'SETTINGS.CALENDAR' },
    { name: 'bank-accounts', label: 'SETTINGS.ACCOUNTS', visible: seesAccounts },
    { name: 'categories', label: 'SETTINGS.TRANSCAT' },
  ],
  [
    { name: 'location', label: 'SETTINGS.LOCATION' },
    { name: 'providers', label: 'SETTINGS.PROVIDERS' },
  ],
  [
    { name: 'openhours', label: 'SETTINGS.OPENHOURS' },
    { name: 'timeoff', label: 'SETTINGS.TIMEOFF' },
    { name: 'leads', label: 'SETTINGS.LEADS' },
    { name: 'export', label: 'SETTINGS.IMPORTEXPORT', visible: () => isVisible(getUserProfile().reports) },
  ],
  [
    { name: 'language', label: 'SETTINGS.LANGUAGE', forGuests: true },
    { name: 'account', label: 'SETTINGS.ACCOUNT' },
  ],
  [{ name: 'advanced', label: 'SETTINGS.ADVANCED', forGuests: true }],
]
