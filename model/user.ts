import type { InferOutput } from 'valibot'
// Types alone: the checks stay out of the script that every visit begins with.
import type { userProfile, userSettings } from './userRecords'

export type UserProfile = InferOutput<typeof userProfile>
export type UserSettings = InferOutput<typeof userSettings>

type Checks = typeof userProfile.entries
/** The names of the rights in a profile. */
export type Right = { [Name in keyof Checks]: Checks[Name] extends Checks['clients'] ? Name : never }[keyof Checks]
/** The parts of the application that a member of a business may be kept out of. */
export type Section = Exclude<Right, 'dashboard' | 'jobsPrices'>
type Singular<Name> = Name extends `${infer One}s` ? One : Name
/** By which a menu of members says in which section it stands: "client" for clients. */
export type SectionCode = Singular<Section>

/** Who sees and edits everything: a visitor who has not signed in. */
export const guestProfile = (createdOn: string): UserProfile => ({
  allowItemDescription: false, defaultAutoCreateItems: false, defaultAutoUpdateItems: false,
  allowNewSections: true, allowEditContracts: true, allowProviderItems: true, allowClientProperties: true,
  allowItemUnits: true, allowItemCustomTax: true, allowPublicTemplates: true,
  defaultInvoiceDueTerm: 30, createdOn,
})

/** The provider of the system's own accounts, and the name by which it speaks to other providers. */
export const ownProvider = 'Quarrow'

/** What a sign-in answers. */
export interface UserInfo {
  access_token?: string
  refresh_token?: string
  userName?: string
  testGroup?: string
  provider?: string
  fullUserName?: string
  email?: string
  userId?: string | number
  showroomId?: string | number
  /** Where the page goes on that was a guest's: there is what they made. */
  workspace?: number
  country?: string
  currency?: string
  unitSystem?: string
  analyticsEnabled?: boolean
  locationName?: string
  latitude?: number
  longitude?: number
  preferredStoreId?: number
  /** The account was to be deleted, until this sign-in. */
  accountKept?: boolean
  /** The lowest version of the application that the server accepts: major.minor */
  minVersion?: string
}
