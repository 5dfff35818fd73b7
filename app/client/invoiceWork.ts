import { isEditable } from '../../model/accessRights'
import type { Events } from '../core/events'
import { hasListener } from '../core/events'
import { navigateTo } from '../core/navigation/navigation'
import { question } from '../core/questions'
import { getUserProfile } from '../core/user/profile'

export const canInvoiceWork = () => isEditable(getUserProfile().invoices) && hasListener('show-invoice-maker')

/** Makes an invoice of hours, expenses or mileages, and opens it: invoiceWork({ clientId, includeExpenses: true }) */
export async function invoiceWork(request: Omit<Events['show-invoice-maker'], 'answer'>) {
  const invoice = await question('show-invoice-maker', request)
  if (invoice) navigateTo(`/invoice/${invoice}`)
}
