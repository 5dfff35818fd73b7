import type { ImportLayout, ImportList, ImportPreview } from '../../model/exchange'
import type { ReportKind } from '../../model/reports/reports'
import { http } from '../core/http/http'

/** Import and export of files. */
export const exchangeService = {
  getProductList: () => http.get<ImportList[]>('upload/imports'),
  deleteProductList: (id: number) => http.delete<void>(`upload/${id}`),
  loadImportLayout: (id: number) => http.get<ImportPreview>(`import/${id}`),
  /** Imports the lines and returns how many. A hundred thousand take minutes, so the request has a long timeout. */
  updateImportLayout: (id: number, body: ImportLayout) =>
    http.send<{ count: number }>({ url: `import/${id}`, method: 'POST', body, patience: 1200 }).then(({ data }) => data.count),
  async exportCsv(kind: ReportKind | 'invoice' | 'transaction') {
    const { downloadFile } = await import('../core/http/fileDownloader')
    await downloadFile(`export/${kind}/${kind}.csv`, { sendNotification: true })
  },
}
