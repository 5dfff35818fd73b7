import { projectRecord, type Project } from '../../model/documents/project'

/** The fields with the content of a document. They can't be changed after it was sent. */
export const contentFields = [
  'name', 'description', 'customType', 'currency', 'issueDate', 'design', 'template', 'tax', 'clientId', 'propertyId', 'preferredStoreId',
  'requestDeposit', 'depositMode', 'deposit', 'signRequired', 'signContractor', 'signClient', 'enableContract', 'contractId', 'contract',
] as const satisfies (keyof Project)[]

/** The fields that can still be changed after a document was sent. */
const steeringFields = ['status', 'assignee', 'assigneeGroupId', 'agendaId', 'parentProjectId'] as const satisfies (keyof Project)[]

const writable: string[] = [...contentFields, ...steeringFields]
/** The fields that requests can't change. */
export const serverFields = Object.keys(projectRecord.entries).filter((field) => !writable.includes(field))

/** The fields that a client can read in a document. */
export const clientSees = [
  ...contentFields, 'status', 'statusModifiedOn', 'typeId', 'isTask', 'isInvoice', 'isOrder', 'isShared', 'isFrozen', 'userId', 'appVersion',
  'frozenClientId', 'agendaId', 'parentProjectId', 'paidAmount', 'paidOnCreation', 'paymentSchedule', 'createdOn',
] as const satisfies (keyof Project)[]
