/** The files of all settings pages. The page bank-accounts has the file BankAccountsTab.vue. */
const files = Object.keys(import.meta.glob('../../settings/*Tab.vue'))

export const tabFile = (tab: string) => `${tab.replace(/(^|-)(\w)/g, (_, __, letter) => letter.toUpperCase())}Tab.vue`
export const hasTab = (tab: string) => files.includes(`../../settings/${tabFile(tab)}`)
