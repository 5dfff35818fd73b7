/** The pages of the settings that exist; each has a file: bank-accounts is BankAccountsTab.vue. */
const files = Object.keys(import.meta.glob('../../settings/*Tab.vue'))

export const tabFile = (tab: string) => `${tab.replace(/(^|-)(\w)/g, (_, __, letter) => letter.toUpperCase())}Tab.vue`
export const hasTab = (tab: string) => files.includes(`../../settings/${tabFile(tab)}`)
