// @vitest-environment jsdom
import { beforeEach, expect, test, vi } from 'vitest'
import { downloadFile } from './fileDownloader'
import { http, type ApiResponse } from './http'
import { nativeBridge } from '../device/nativeBridge'

const done: string[] = []
const file = (name: string | null) => ({ data: new Blob(['a file']), header: () => name }) as unknown as ApiResponse

beforeEach(() => {
  done.length = 0
  URL.createObjectURL = () => 'blob:1'
  vi.spyOn(HTMLAnchorElement.prototype, 'click').mockImplementation(function (this: HTMLAnchorElement) { done.push(`saved ${this.download}`) })
  vi.spyOn(window, 'open').mockImplementation((address) => (done.push(`opened ${address}`), window))
})

test('a download is saved with its file name, a preview is opened in a new window', async () => {
  vi.spyOn(http, 'send').mockResolvedValueOnce(file('a.csv')).mockResolvedValue(file(null))
  await downloadFile('export/a', { sendNotification: true })
  await downloadFile('export/a', { sendNotification: true })
  await downloadFile('export/a')
  vi.mocked(window.open).mockReturnValue(null)
  await downloadFile('export/a')
  expect(done).toEqual(['saved a.csv', 'saved download.bin', 'opened blob:1', 'saved download.bin'])
})

test('in the phone app, the file is passed to the native part', async () => {
  vi.spyOn(console, 'log').mockImplementation(() => {})
  vi.spyOn(nativeBridge, 'isApp').mockReturnValue(true)
  vi.spyOn(http, 'send').mockResolvedValue(file('a.pdf'))
  const take = vi.spyOn(nativeBridge, 'downloadBlob').mockReturnValue(undefined)
  await downloadFile('export/a')
  expect(take).toHaveBeenCalledWith('a.pdf', btoa('a file'), false)
  expect(done).toEqual([])
})
