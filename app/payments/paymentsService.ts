import type { Income, Transaction } from '../../model/documents/payment'
import type { PaymentSchedule, PaymentScheduleDetail } from '../../model/documents/paymentSchedule'
import type { Lists } from '../core/records/pagedList'
import { http } from '../core/http/http'
import { recordService } from '../core/http/recordService'

type Id = number | string

/** Requests for payment schedules and for lists of payments. */
export const paymentsService = {
  loadPaymentSchedule: (projectId: Id) => http.get<PaymentSchedule>('paymentschedule', { projectId }),
  updatePaymentSchedule: (projectId: Id, schedule: Pick<PaymentSchedule, 'typeId'>) => http.put('paymentschedule', schedule, { projectId }),
  addPaymentScheduleDetail: (projectId: Id, row: PaymentScheduleDetail = {}, requestKey?: string) =>
    http.post('paymentscheduledetail', row, { projectId, requestKey }),
  updatePaymentScheduleDetail: ({ id, name, amount }: PaymentScheduleDetail, { keepalive }: { keepalive?: boolean } = {}) =>
    http.send({ url: 'paymentscheduledetail', method: 'PUT', body: { id, name, amount }, keepalive }),
  deletePaymentScheduleDetail: ({ id }: PaymentScheduleDetail) => http.delete(`paymentscheduledetail/${id}`),

  /** Lists what the business has received, or the payments on the documents of a project; the newest first. */
  getPayments: (query: { projectId?: Id, skip?: number, take?: number }) => http.get<Lists<Transaction>>('payments', query),
}

/** Requests for single payments and for other income. */
export const incomeService = recordService<Income>('income')
