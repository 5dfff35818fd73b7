import type * as v from 'valibot'
import type { Attachment } from './attachment'
import { formatUrlString } from './formatUrlString'
import { flag, id, optionalNumber, record, text, word } from './record'

/** A business as its owner edits it: what clients see of it, and how they may pay. */
export const businessSettings = record({
  name: text(512), businessType: text(32), logoId: id, companyId: text(128),
  addressLine1: text(512), addressLine2: text(512), city: text(255), state: text(128), zipCode: text(32), country: text(64),
  latitude: optionalNumber, longitude: optionalNumber, tel1: text(32), tel2: text(32), email: text(512), website: text(8000),
  about: text(65_536), bio: text(65_536),
  published: flag, publishedOnDirectory: flag, dateOfEstablishment: text(32),
  payPalPaymentAllowed: flag, merchantEmail: text(512), merchantId: text(128), merchantPhone: text(32), merchantCurrency: text(8),
  stripePaymentAllowed: flag, stripeUserId: text(128),
  /** Bank transactions are fetched every day. */
  autoSyncBankingTransactions: flag,
})
export type BusinessSettings = v.InferOutput<typeof businessSettings>

/** A licence, an insurance, or a job that a business shows with its pictures. */
export const portfolioItem = record({
  id, type: word(['license', 'insurance', 'portfolio']), name: text(255), number: text(255),
})
export type PortfolioType = v.InferOutput<typeof portfolioItem>['type']
/** The field of `Showroom` that has the entries of each type. */
export const portfolioLists = { license: 'licenses', insurance: 'insurances', portfolio: 'portfolios' } as const
export interface PortfolioItem extends v.InferOutput<typeof portfolioItem> {
  images?: Attachment[]
}

/** Fields that everybody sees on the page of a business. */
export const publicFields = [
  'name', 'logoId', 'tel1', 'email', 'city', 'state', 'country', 'latitude', 'longitude', 'website', 'about', 'bio', 'published',
  'publishedOnDirectory',
] as const
/** Fields that only members see, and people with a link from the business. */
export const streetFields = ['addressLine1', 'addressLine2', 'zipCode'] as const

/** A business as its clients see it. */
export interface Showroom extends Pick<BusinessSettings, typeof publicFields[number] | typeof streetFields[number]> {
  /** Missing until the owner has described the business. */
  id?: number | null
  /** Number in the public directory; others use it to save the business as a favourite. */
  bannerId?: number | null
  canEdit?: boolean | null
  /** Time zone in which clients see dates and times. */
  timeZone?: string
  /** The trades of the business. */
  services?: { id: number, name: string }[]
  licenses?: PortfolioItem[]
  insurances?: PortfolioItem[]
  portfolios?: PortfolioItem[]
}

/** Returns the path of the page for sharing, such as /showroom-preview/7/oak-and-sons */
export const showroomPath = ({ id, name }: Pick<Showroom, 'id' | 'name'>) =>
  ['/showroom-preview', id, formatUrlString(name ?? '')].filter(Boolean).join('/')
