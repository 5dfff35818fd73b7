// Gathers the texts of all folders into one flat file per language, and their keys into a type.
import { existsSync, mkdirSync, readdirSync, readFileSync, writeFileSync } from 'node:fs'
import { version } from '../model/version.js'
import { chunksWith, sentScreens } from './chunks.js'

const app = new URL('../app/', import.meta.url)
const keysFile = new URL('../build/textKeys.d.ts', import.meta.url)
const languages = ['en', 'fr', 'es']

/** Returns the texts by language and key: { en: { key: text }, fr: ..., es: ... }. Throws if a key exists twice or lacks a language. */
export function gatherTexts() {
  const all = Object.fromEntries(languages.map((language) => [language, {}]))
  const faults = []
  const owner = {}
  // Texts that page and server share are in model/.
  for (const folder of [...readdirSync(app), '../model']) {
    const file = new URL(`${folder}/texts.json`, app)
    if (!existsSync(file)) continue
    for (const [key, texts] of Object.entries(JSON.parse(readFileSync(file, 'utf8')))) {
      if (owner[key]) faults.push(`${key} stands in ${owner[key]} and in ${folder}`)
      owner[key] = folder
      for (const language of languages) {
        if (typeof texts[language] !== 'string') faults.push(`${key} of ${folder} has no text in "${language}"`)
        all[language][key] = texts[language]
      }
    }
  }
  if (faults.length) throw new Error(`Texts:\n${faults.join('\n')}`)
  return all
}

export function writeKeys(texts = gatherTexts()) {
  mkdirSync(new URL('.', keysFile), { recursive: true })
  const icons = Array.from(readFileSync(new URL('core/icons.svg', app), 'utf8').matchAll(/<symbol id="([^"]+)"/g), ([, name]) => name)
  const union = (names) => names.sort().map((name) => `\n  | '${name}'`).join('')
  const type = `export type TextKey =${union(Object.keys(texts.en))}\nexport type IconName =${union(icons)}\n`
  if (!existsSync(keysFile) || readFileSync(keysFile, 'utf8') !== type) writeFileSync(keysFile, type)
}

/** Returns a test for whether source code uses a key: 'QV.OK' by its whole name, `MENU.${name}` by its group. */
function namedIn(code) {
  const names = new Set(Array.from(code.matchAll(/['"`]([A-Z][\w.]*)(?=['"`]|\$\{)/g), ([, name]) => name))
  return (key) => names.has(key) || names.has(key.replace(/[^.]*$/, ''))
}

/** Returns a filter for the texts that some screens use. */
function keysOf(bundle, screens) {
  const isNamed = namedIn(chunksWith(bundle, screens).flatMap(({ moduleIds }) => moduleIds).map((id) => id.split('?')[0])
    // routes.ts names the titles of all screens, which are needed only with their screens.
    .filter((file) => /\/(app|model)\//.test(file) && !file.endsWith('/routes.ts') && existsSync(file))
    .map((file) => readFileSync(file, 'utf8')).join('\n'))
  return (texts) => Object.fromEntries(Object.entries(texts).filter(([key]) => isNamed(key)))
}

/** Serves the language files in development and puts them beside the built application, with small ones for the frame and for clients. */
export function texts() {
  return {
    name: 'texts',
    buildStart() { writeKeys() },
    // The page loads its texts before any script, so it needs their full file names.
    transformIndexHtml: (page) => page.replaceAll('%VERSION%', version),
    configureServer(server) {
      server.middlewares.use((request, response, next) => {
        const language = /^\/translations\/(?:first\.|sent\.)?(\w\w)\.[\d.]*json/.exec(request.url)?.[1]
        if (!languages.includes(language)) return next()
        response.setHeader('Content-Type', 'application/json')
        response.end(JSON.stringify(gatherTexts()[language]))
      })
    },
    handleHotUpdate({ file, server }) {
      if (!file.endsWith('/texts.json')) return
      writeKeys()
      server.ws.send({ type: 'full-reload' })
    },
    generateBundle(_, bundle) {
      const [ofFrame, ofSent] = [[], sentScreens].map((screens) => keysOf(bundle, ['main.ts', ...screens]))
      for (const [language, all] of Object.entries(gatherTexts())) {
        for (const [name, texts] of [[language, all], [`first.${language}`, ofFrame(all)], [`sent.${language}`, ofSent(all)]]) {
          // In debug mode, the page loads the files without the version.
          for (const file of [`${name}.${version}`, name]) {
            this.emitFile({ type: 'asset', fileName: `translations/${file}.json`, source: JSON.stringify(texts) })
          }
        }
      }
    },
  }
}

if (process.argv[1]?.endsWith('texts.js')) writeKeys()
