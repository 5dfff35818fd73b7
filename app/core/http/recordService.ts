import { http } from './http'

type Id = number | string

/** The requests that every kind of record has: const clientService = { ...recordService<Client>('client'), getClients } */
export const recordService = <T extends object>(name: string) => ({
  get: (id: Id, query?: object) => http.get<T>(`${name}/${id}`, query),
  create: (record: Partial<T>, query?: object) => http.post<T>(name, record, query),
  /** Sends a record or a part of it; the server changes only the fields named in `modified`. */
  update: (id: Id, record: Partial<T>, modified: string[]) =>
    http.put<T | undefined>(`${name}/${id}`, record, { modified: modified.join('|') }),
  remove: (id: Id) => http.delete(`${name}/${id}`),
})
export type RecordService<T extends object> = ReturnType<typeof recordService<T>>
