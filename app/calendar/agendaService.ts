import type { AgendaAnswer, AgendaItem } from '../../model/agenda'
import type { DateLike } from '../../model/dates/dates'
import { changedFields } from '../../model/objects'
import type { Availabilities } from '../../model/schedule'
import { analyticsService } from '../core/device/analytics'
import { http } from '../core/http/http'

type Id = number | string

export interface AgendaQuery {
  /** The end is excluded. */
  startDate?: DateLike
  endDate?: DateLike
  impersonateUserId?: Id | null
  impersonateGroupId?: Id | null
  projectId?: Id | null
  clientId?: Id | null
  /** Those of jobs that are still drafts, too. */
  includeDraft?: boolean
  /** The list of members is not needed. */
  noUsers?: boolean
}

/** The member for whom somebody writes an entry of the calendar. */
export const writtenFor = ({ impersonateUserId, userId }: { impersonateUserId?: Id | null, userId?: Id | null }) =>
  ({ impersonateUserId: impersonateUserId || userId || undefined })

/** What was changed since: what a client has booked meanwhile, or another device has stopped, stays as it is. */
export const changesOf = <T extends object>(entry: T, before?: T) => ({
  modified: before && changedFields(before, entry).join('|'),
})

interface Shared { comment?: string | null, status?: unknown }

/** What went out for an entry at last, by how it stood before: without an answer, the server may have it or not. */
const sent = new WeakMap<object, string>()

/** Names the comment that its writer saw, and that of their last try: when somebody else has written since, the server keeps both texts. */
export function withSeenComment<T extends Shared>(entry: T, before?: T) {
  if (!before) return entry
  const sentComment = sent.get(before)
  sent.set(before, entry.comment ?? '')
  return { ...entry, seenComment: before.comment ?? '', sentComment }
}

/** What its writer saw of an entry that is read anew: where they have changed it already, that is what stood there before. */
export const seenOf = <T extends Shared>(found: T, before: T, edited: T): T => ({
  ...found,
  comment: edited.comment === before.comment ? found.comment : before.comment,
  status: edited.status === before.status ? found.status : before.status,
})

export const agendaService = {
  getAgenda: async (query: AgendaQuery) => (await http.get<AgendaAnswer>('agenda', query)) ?? { items: [] },
  getAgendaItem: (id: Id, shareId?: string | null) => http.get<AgendaItem>(`agenda/${id}`, { shareId }),
  /** Callers name the try, so that an appointment whose answer was lost is not made twice: createOnce(). */
  postAgenda(item: AgendaItem, requestKey?: string) {
    analyticsService.sendEvent('create_agenda')
    return http.post<AgendaItem>('agenda', item, { ...writtenFor(item), requestKey })
  },
  updateAgenda: (item: AgendaItem, before?: AgendaItem) =>
    http.put<AgendaItem>(`agenda/${item.id}`, withSeenComment(item, before), { ...writtenFor(item), ...changesOf(item, before), seenStatus: before?.status }),
  /** `serie` deletes all its times, `deleteJob` its job. */
  deleteAgenda: (item: AgendaItem, serie?: boolean, deleteJob?: boolean) =>
    http.delete(`agenda/${item.id}`, undefined, { serie, ...writtenFor(item), deleteJob }),

  getAvailabilities: (query: Pick<AgendaQuery, 'startDate' | 'endDate' | 'impersonateUserId' | 'impersonateGroupId'>) =>
    http.get<Availabilities>('availabilities', query),
}
