import type { InferOutput } from 'valibot'
// Imports types only, which keeps the schemas out of the application's first script.
import type { userProfile, userSettings } from './userRecords'

export type UserProfile = InferOutput<typeof userProfile>
export type UserSettings = InferOutput<typeof userSettings>

type Checks = typeof userProfile.entries
/** The fields of a profile that hold a right. */
export type Right = { [Name in keyof Checks]: Checks[Name] extends Checks['clients'] ? Name : never }[keyof Checks]
/** The parts of the application that can be hidden from a member. */
export type Section = Exclude<Right, 'dashboard' | 'jobsPrices'>
type Singular<Name> = Name extends `${infer One}s` ? One : Name
/** Name of a section in requests for the menu of members: "client" for clients. */
export type SectionCode = Singular<Section>

/** Returns the profile of a visitor who hasn't signed in: full rights. */
export const guestProfile = (createdOn: string): UserProfile => ({
  allowItemDescription: false, defaultAutoCreateItems: false, defaultAutoUpdateItems: false,
  allowNewSections: true, allowEditContracts: true, allowProviderItems: true, allowClientProperties: true,
  allowItemUnits: true, allowItemCustomTax: true, allowPublicTemplates: true,
  defaultInvoiceDueTerm: 30, createdOn,
})

/** Sign-in provider of the system's own accounts, also sent as client id to other providers. */
export const ownProvider = 'Quarrow'

/** The server's answer to a sign-in. */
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
  /** The business that took over the records which the user had made as a guest: the page continues there. */
  workspace?: number
  country?: string
  currency?: string
  unitSystem?: string
  analyticsEnabled?: boolean
  locationName?: string
  latitude?: number
  longitude?: number
  preferredStoreId?: number
  /** This sign-in has stopped the planned deletion of the account. */
  accountKept?: boolean
  /** The lowest version of the application that the server accepts: major.minor */
  minVersion?: string
}
