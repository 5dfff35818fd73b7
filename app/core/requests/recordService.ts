import { http } from './http'

type Id = number | string

/** The requests that every kind of record has: const clientService = { ...recordService<Client>('client'), getClients } */
export const recordService = <T extends object>(name: string) => ({
  get: (id: Id) => http.get<T>(`${name}/${id}`),
  create: (record: T, query?: object) => http.post<T>(name, record, query),
  /** Sends the whole record; the server changes only the fields named in `modified`. */
  update: (id: Id, record: T, modified: (keyof T)[]) => http.put<T>(`${name}/${id}`, record, { modified: modified.join('|') }),
  remove: (id: Id) => http.delete(`${name}/${id}`),
  /** Answers the id for a share link. */
  share: (id: Id) => http.post<string>(`${name}/${id}/share`),
})
export type RecordService<T extends object> = ReturnType<typeof recordService<T>>
