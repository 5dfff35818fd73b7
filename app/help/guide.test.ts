import { readFileSync } from 'node:fs'
import { expect, test } from 'vitest'
import { hasScreen } from '../core/navigation/router'
import { helpTableOfContents } from './guidePages'

const files = import.meta.glob<Record<string, { en: string }>>(['../*/texts.json', '../../model/texts.json'], { eager: true, import: 'default' })
const texts = new Set(Object.values(files).flatMap((file) => Object.values(file).map(({ en }) => en)))
const { guide, getTitle, getPrev, getNext, sections } = helpTableOfContents

/** The page about scripts shows the guide of the template editor, so it has no file here. */
test.each(guide.filter(({ url }) => url !== 'templates/scripts'))('the page $url has valid links, and names buttons by their texts', ({ url }) => {
  const text = readFileSync(new URL(`./guide/${url}.md`, import.meta.url), 'utf8')
  const links = Array.from(text.matchAll(/\]\((.*?)\)/g), ([, link]) => link)
  expect(links.filter((link) => (link.startsWith('/help/guide/') ? !getTitle(link.slice(12)) : !hasScreen(link)))).toEqual([])
  const named = Array.from(text.matchAll(/\*\*(.+?)\*\*/g), ([, name]) => name)
  expect(named.filter((name) => !texts.has(name))).toEqual([])
  const words = text.split(/\s+/).length
  expect(words).toBeGreaterThan(99)
  expect(words).toBeLessThan(251)
})

test('the pages follow each other in the order of the table of contents', () => {
  expect([getPrev('start/account'), getNext('start/account')?.title]).toEqual([undefined, 'Invite your team members'])
  expect([getPrev('support')?.title, getNext('support')]).toEqual(['Emails', undefined])
  expect([getTitle('reports'), getPrev('reports')?.title, getNext('reports')?.title]).toEqual(['Reports', 'Template Scripting', 'Business Information'])
  expect([getTitle('none'), getPrev('none'), getNext('none')]).toEqual([undefined, undefined, undefined])
  expect(sections().map(({ name }) => name)).toEqual([
    'Getting Started', 'Clients', 'Estimate and Invoice', 'Payments', 'Project', 'Templates', 'Reports', 'Settings', 'General', 'Help and Support',
  ])
})
