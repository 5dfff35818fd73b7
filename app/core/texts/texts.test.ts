/*
 * Runs the loading of texts against a stubbed window and fetch. The module keeps its state between
 * calls, so the first test needs it unused, the second goes on with what the first left, and the
 * third imports a fresh copy.
 */
import { expect, test, vi } from 'vitest'
import { label, language, res, useFirstTexts, useLanguage, withTexts } from './texts'

test('app bar and menu have their texts first; the next module also loads the texts of all features', async () => {
  vi.stubGlobal('window', { firstTexts: { language: 'es', texts: Promise.resolve({ MENU: 'Menú' }) } })
  const ask = vi.fn(async () => Response.json({ 'MENU': 'Menú', 'QV.YES': 'Sí' }))
  vi.stubGlobal('fetch', ask)
  await useFirstTexts('es')
  // Asking for QV.YES too early marks the texts as incomplete, so the full set later replaces them
  // and causes a redraw.
  expect([language.value, res('MENU'), res('QV.YES'), ask.mock.calls.length]).toEqual(['es', 'Menú', '', 0])
  const modules = [withTexts(async () => 'one'), withTexts(async () => 'other')]
  expect([await Promise.all(modules), res('QV.YES'), ask.mock.calls.length]).toEqual([['one', 'other'], 'Sí', 1])
})

test('the language requested last is shown, even if another one arrives later', async () => {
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
  // The late French answer stayed in files, so this needs no request; a new one would never be
  // answered here.
  await useLanguage('fr')
  expect(label('QV.YES')).toBe('fr\u00a0:')
})

test('the first screen of a client waits only for its own texts; later modules wait for those of all features', async () => {
  vi.resetModules()
  const page = await import('./texts')
  vi.stubGlobal('window', { firstTexts: { language: 'en', texts: Promise.resolve({ ACCEPT: 'Accept' }), holdScreen: true } })
  const answers = [Response.error(), Response.json({ 'ACCEPT': 'Accept', 'SIGN.TITLE': 'Sign' })]
  vi.stubGlobal('fetch', async () => answers.shift())
  await page.useFirstTexts('en')
  expect(await page.withTexts(async () => 'screen')).toBe('screen')
  // This joins the request that the first screen began, and shares its failure. The failed promise
  // then leaves files, so the next call fetches the second answer.
  await expect(page.withTexts(async () => 'dialog')).rejects.toThrow()
  await page.withTexts(async () => 'dialog')
  expect(page.res('SIGN.TITLE')).toBe('Sign')
})
