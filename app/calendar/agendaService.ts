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
  /** Includes the appointments of jobs that are still drafts. */
  includeDraft?: boolean
  /** Leaves the list of members out of the response. */
  noUsers?: boolean
}

/** Returns the query parameter that names the member for whom an entry is saved. */
export const writtenFor = ({ impersonateUserId, userId }: { impersonateUserId?: Id | null, userId?: Id | null }) =>
  ({ impersonateUserId: impersonateUserId || userId || undefined })

/** The fields that were sent since the user saw an entry. If a response was lost, the server may have saved them: they are sent again. */
const sent = new WeakMap<object, string[]>()

/**
 * Returns body and query of the request that saves an entry; `seen` is the entry as the user saw it before the edit. `modified` names the
 * changed fields: the server keeps all others, such as a time that the client has booked meanwhile. If somebody else has changed the
 * comment, the server keeps both texts.
 */
export function entryChange<T extends { comment?: string | null }>(entry: T, seen?: T) {
  if (!seen) return { body: entry, query: {} }
  const modified = [...new Set([...changedFields(seen, entry), ...sent.get(seen) ?? []])]
  sent.set(seen, modified)
  return { body: { ...entry, seenComment: seen.comment ?? '' }, query: { modified: modified.join('|') } }
}

export const agendaService = {
  getAgenda: async (query: AgendaQuery) => (await http.get<AgendaAnswer>('agenda', query)) ?? { items: [] },
  getAgendaItem: (id: Id, shareId?: string | null) => http.get<AgendaItem>(`agenda/${id}`, { shareId }),
  /** The `requestKey` of createOnce() prevents a second appointment when a request is repeated after a lost response. */
  postAgenda(item: AgendaItem, requestKey?: string) {
    analyticsService.sendEvent('create_agenda')
    return http.post<AgendaItem>('agenda', item, { ...writtenFor(item), requestKey })
  },
  updateAgenda(item: AgendaItem, seen?: AgendaItem) {
    const { body, query } = entryChange(item, seen)
    return http.put<AgendaItem>(`agenda/${item.id}`, body, { ...writtenFor(item), ...query, seenStatus: seen?.status })
  },
  /** `serie` deletes the whole series, `deleteJob` also the job. */
  deleteAgenda: (item: AgendaItem, serie?: boolean, deleteJob?: boolean) =>
    http.delete(`agenda/${item.id}`, undefined, { serie, ...writtenFor(item), deleteJob }),

  getAvailabilities: (query: Pick<AgendaQuery, 'startDate' | 'endDate' | 'impersonateUserId' | 'impersonateGroupId'>) =>
    http.get<Availabilities>('availabilities', query),
}
