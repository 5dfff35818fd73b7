import * as v from 'valibot'
import { AccessRight } from './accessRights'
import { longestSpan } from './agenda'
import { documentTemplateRecord } from './documents/documentTemplate'
import { between, flag, id, optionalNumber, oneOf, record, text } from './record'

const right = oneOf(AccessRight)

/** The user's rights, defaults and switches in the current business. */
export const userProfile = record({
  dashboard: right, photos: right, clients: right, estimates: right, invoices: right, items: right, agenda: right, jobs: right,
  projects: right, timesheet: right, mileages: right, expenses: right, incomes: right, reports: right, requests: right, rfps: right,
  forms: right, accounts: right, jobsPrices: right,
  canInvite: flag, canEditTax: flag, canEditWorklogRate: flag, canEditMileageRate: flag, canEditBackgroundGPSFreqSec: flag,
  /** The server can fetch transactions from banks. */
  hasBanks: flag,
  backgroundGPSFreqSec: optionalNumber, backgroundGPSKeepOnHighFreq: flag,
  defaultAppointmentDurationSec: between(0, longestSpan), defaultAppointmentInBetweenTimeSec: between(0, longestSpan),
  defaultInvoiceDueTerm: between(0, 9999),
  allowItemDescription: flag, allowItemUnits: flag, allowItemCustomTax: flag, allowNewSections: flag, allowEditContracts: flag,
  allowProviderItems: flag, allowClientProperties: flag, allowPublicTemplates: flag,
  defaultAutoCreateItems: flag, defaultAutoUpdateItems: flag,
  createdOn: v.nullish(v.string()), userId: id, businessId: id,
  /** Id of the current business, which each request sends. It exists before the owner has described the business. */
  workspace: optionalNumber, businessIds: v.nullish(v.array(v.union([v.string(), v.number()]))),
  businessName: text(255), businessLogoId: id, businessAddressLine1: text(512), businessCity: text(255),
  /** The time zone of the business, in which reports count days. */
  timeZone: text(64),
})

/** The user's own settings. */
export const userSettings = record({
  id, firstName: text(255), middleName: text(255), lastName: text(255), displayName: text(255), fullUserName: text(255),
  email: text(255), phoneNumber: text(64),
  addressLine1: text(512), addressLine2: text(512), city: text(255), state: text(128), zipCode: text(32), country: text(64),
  currency: text(8), unitSystem: v.nullish(v.picklist(['imperial', 'international'])), lang: v.nullish(v.picklist(['en', 'fr', 'es'])),
  analyticsEnabled: flag, dateOfBirth: v.nullish(v.string()), template: v.nullish(documentTemplateRecord), productFilter: optionalNumber,
  iCalendarEnabled: flag, iCalendarShareId: id,
})
