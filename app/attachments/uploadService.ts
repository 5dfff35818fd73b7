import type { Attachment } from '../../model/attachment'
import { http } from '../core/http/http'

/** The response to an upload or a link. `uploads` lists each file when several were sent at once. */
export interface UploadResult {
  id: number
  fileName: string
  ext: string
  uploads?: { id: number, fileName: string, ext: string }[]
}

/** The record that gets an upload. For a question of a form, `refId` is its upload group, if it has uploads already. */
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

/** Builds the form data. One file keeps the name of its field, several are named file[0], file[1]... */
function formOf(data: Record<string, string | readonly File[]>) {
  const form = new FormData()
  for (const [name, value] of Object.entries(data)) {
    if (typeof value === 'string') form.append(name, value)
    else value.forEach((file, index) => form.append(value.length > 1 ? `${name}[${index}]` : name, file))
  }
  return form
}

export const uploadService = {
  /** Creates a group for the pictures of one message. The message then refers to the group. */
  createUploadGroup: () => http.post<{ id: number }>('uploadgroup'),

  /**
   * Uploads files with form fields: getDataUpload({ url: 'upload/project?parentId=7&convert=1', data: { comment: '', file: files } }).
   * A retry sends the same `uploadKey`, so that the server doesn't store files twice that have already arrived.
   */
  async getDataUpload({ url: address, data, uploadKey, progress }: {
    url: string, data: Record<string, string | readonly File[]>, uploadKey?: string, progress?: (part: number) => void
  }) {
    const [url, search] = address.split('?')
    const query = { ...Object.fromEntries(new URLSearchParams(search)), uploadKey }
    return (await http.send<UploadResult>({ url, method: 'POST', query, body: formOf(data), progress })).data
  },

  /** Adds the file of an existing upload to a record. The existing upload stays where it is. */
  linkUpload: (sourceUploadId: number, { type, id, refId }: UploadTarget, uploadKey?: string) => http.post<UploadResult>(
    `upload/${type}`, { comment: '' }, { ...refId ? { parentId: id, refId } : { refId: id }, sourceUploadId, convert: 1, uploadKey }),

  // For visitors with a link, `projectId` is the share id, which gives them the right to change the record.
  updateUpload: (id: number, changes: Pick<Attachment, 'comment'>, projectId?: Attachment['projectId']) =>
    http.put<void>(`upload/${id}`, changes, { projectId }),
  uploadTransform: (id: number, transform: { rotation: number }, projectId?: Attachment['projectId'], requestKey?: string) =>
    http.put<void>(`uploadtransform/${id}`, transform, { projectId, requestKey }),
  deleteProjectImage: (id: number, projectId?: Attachment['projectId']) => http.delete<void>(`upload/${id}`, undefined, { projectId }),

  getPhotos: (query: PhotoQuery) => http.get<{ photos: Attachment[] } | undefined>('photos', query),
  getPhotoInfo: (id: number) => http.get<PhotoInfo>(`photo/${id}`),
}
