import type { BusinessSettings } from '../model/business'
import { sql, type Database } from './core/database'

/** The business that a document belongs to, once its owner has described it. */
export function businessOf(db: Database, project: number) {
  const row = db.get<{ business: string | null }>(sql`
    select business from workspace join project on project.workspace = workspace.id where project.id = ${project}`)
  return row?.business ? JSON.parse(row.business) as BusinessSettings : undefined
}

/** How clients may pay a business online. */
export const takes = (business?: BusinessSettings) => ({
  stripeAllowed: !!(business?.stripePaymentAllowed && business.stripeUserId),
  paypalAllowed: !!(business?.payPalPaymentAllowed && business.merchantEmail),
})
