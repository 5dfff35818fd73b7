import { uploadService } from '../attachments/uploadService'
import { clientService } from '../client/clientService'
import { analyticsService } from '../core/device/analytics'
import { authPersistence } from '../core/device/authPersistence'
import { showError } from '../core/dialogs/errors'
import { underWait } from '../core/dialogs/waits'
import { perBusiness } from '../core/http/pageBusiness'
import { navigateToFrom } from '../core/navigation/navigation'
import { stillWanted } from '../core/navigation/screen'
import { createOnce } from '../core/records/createOnce'
import { projectService } from '../documents/projectService'
import { incomeService } from '../payments/paymentsService'
import { expenseService } from './expenseService'
import { readReceipt } from './readReceipt'
import { receiptFields } from './receiptFields'

export interface EntryRequest { projectId?: number | null, clientId?: number | null }
interface ExpenseRequest extends EntryRequest {
  name?: string
  date?: string
  grandTotal?: number
  /** Id of an uploaded photo of the receipt, which is read first. */
  scanUploadId?: number
}

declare module '../core/events' {
  interface Events {
    'new-expense': ExpenseRequest | undefined
    'new-income': EntryRequest | undefined
  }
}

/**
 * Returns the document and client of a new record: the given ones, otherwise those of the last record, unless they were deleted or the user
 * may no longer see them.
 */
export async function placeOf(kind: 'Expense' | 'Income' | 'Mileage', { projectId, clientId }: EntryRequest) {
  const last = (of: string) => Number(authPersistence.getValue(perBusiness(`${kind}Last${of}Id`))) || undefined
  const project = projectId ?? last('Project')
  if (!projectId && project && !(await projectService.getProjectItem(project)).id) return { clientId }
  const client = clientId ?? (project === last('Project') ? last('Client') : undefined)
  const isGone = !project && client !== clientId && await clientService.getClient(client).then(({ deleted }) => deleted, () => true)
  return { projectId: project, clientId: isGone ? undefined : client }
}

/**
 * Stores a new record and opens its screen; after a failure the user can retry. With `isdraft`, the server deletes the record if nobody
 * fills it in.
 */
export async function create(path: string, store: () => Promise<{ id?: number | string | null }>, event?: string) {
  const isWanted = stillWanted()
  try {
    const { id } = await underWait(store)
    if (isWanted()) navigateToFrom(`/${path}/${id}`)
    if (event) analyticsService.sendEvent(event)
  } catch (failure) {
    showError(failure, { retry: () => create(path, store, event) })
  }
}

export async function newExpense({ scanUploadId, ...request }: ExpenseRequest = {}) {
  const read = scanUploadId ? await readReceipt(scanUploadId) : {}
  if (!read) return
  const once = createOnce()
  await create('expense', async () => {
    const known = receiptFields({ ...request, ...read })
    const expense = { ...await placeOf('Expense', request), validated: true, ...known }
    const isdraft = !known.name && !known.value
    const stored = await once((requestKey) => expenseService.create(expense, { enableTaxes: true, ...isdraft && { isdraft }, requestKey }))
    // The expense is already stored: if adding the photo fails, it is opened without.
    if (scanUploadId) await uploadService.linkUpload(scanUploadId, { type: 'expense', id: stored.id as number }).catch(showError)
    return stored
  }, 'create_expense')
}

export async function newIncome(request: EntryRequest = {}) {
  const once = createOnce()
  await create('income', async () => {
    const income = { ...await placeOf('Income', request), validated: true }
    return once((requestKey) => incomeService.create(income, { isdraft: true, requestKey }))
  })
}
