import type { Attachment } from '../../model/attachment'
import { http } from '../core/http/http'

/** What an upload or a link answers; `uploads` names each file when several came at once. */
export interface UploadResult {
  id: number
  fileName: string
  ext: string
  uploads?: { id: number, fileName: string, ext: string }[]
}

/** The record that gets an upload. In a form `refId` names the group of a question that has uploads already. */
interface UploadTarget { type: string, id?: number | string | null, refId?: number | string | null }

export interface PhotoQuery {
  /** 1 by date, 2 by distance from `latitude` and `longitude`. */
  sortOrder: 1 | 2
  latitude?: number
  longitude?: number
  unit?: 'M'
  clientId?: number
  skip?: number
  take?: number
}

export interface PhotoInfo {
  id: number
  createdOn: string
  owner?: string
  links: { type: string, typeId?: number, id: number, name?: string, fileName: string }[]
}

/** One file goes under its name, several as file[0], file[1]... */
function formOf(data: Record<string, string | readonly File[]>) {
  const form = new FormData()
  for (const [name, value] of Object.entries(data)) {
    if (typeof value === 'string') form.append(name, value)
    else value.forEach((file, index) => form.append(value.length > 1 ? `${name}[${index}]` : name, file))
  }
  return form
}

export const uploadService = {
  /** The pictures of one message belong to a group, which the message then names. */
  createUploadGroup: () => http.post<{ id: number }>('uploadgroup'),

  /**
   * Sends files and texts: getDataUpload({ url: 'upload/project?parentId=7&convert=1', data: { comment: '', file: files } }).
   * Who tries again sends the same `uploadKey`, and what has arrived already is not stored twice.
   */
  async getDataUpload({ url: address, data, uploadKey, progress }: {
    url: string, data: Record<string, string | readonly File[]>, uploadKey?: string, progress?: (part: number) => void
  }) {
    const [url, search] = address.split('?')
    const query = { ...Object.fromEntries(new URLSearchParams(search)), uploadKey }
    return (await http.send<UploadResult>({ url, method: 'POST', query, body: formOf(data), progress })).data
  },

  /** Gives a record the file of another upload, which stays. */
  linkUpload: (sourceUploadId: number, { type, id, refId }: UploadTarget, uploadKey?: string) => http.post<UploadResult>(
    `upload/${type}`, { comment: '' }, { ...refId ? { parentId: id, refId } : { refId: id }, sourceUploadId, convert: 1, uploadKey }),

  // For strangers `projectId` is the share id that lets them change the record.
  updateUpload: (id: number, changes: Pick<Attachment, 'comment'>, projectId?: Attachment['projectId']) =>
    http.put<void>(`upload/${id}`, changes, { projectId }),
  uploadTransform: (id: number, transform: { rotation: number }, projectId?: Attachment['projectId']) =>
    http.put<void>(`uploadtransform/${id}`, transform, { projectId }),
  deleteProjectImage: (id: number, projectId?: Attachment['projectId']) => http.delete<void>(`upload/${id}`, undefined, { projectId }),

  getPhotos: (query: PhotoQuery) => http.get<{ photos: Attachment[] } | undefined>('photos', query),
  getPhotoInfo: (id: number) => http.get<PhotoInfo>(`photo/${id}`),
}
