import { expect, test, vi } from 'vitest'
import { label, language, res, useLanguage } from './texts'

test('the language that was asked for last is shown, however late the others come', async () => {
  const send: Record<string, () => void> = {}
  vi.stubGlobal('window', {})
  vi.stubGlobal('fetch', (url: string) => {
    const code = url.slice(14, 16)
    return new Promise((resolve) => { send[code] = () => resolve(Response.json({ 'QV.YES': code })) })
  })
  const asked = [useLanguage('fr'), useLanguage('en')]
  send.en()
  await asked[1]
  send.fr()
  await asked[0]
  expect([language.value, res('QV.YES'), label('QV.YES')]).toEqual(['en', 'en', 'en:'])
  await useLanguage('fr')
  expect(label('QV.YES')).toBe('fr\u00a0:')
})
