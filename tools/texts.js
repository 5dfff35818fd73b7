// Gathers the texts of all rooms into one flat file a language, and their keys into a type.
import { existsSync, mkdirSync, readdirSync, readFileSync, writeFileSync } from 'node:fs'
import { version } from '../model/version.js'

const app = new URL('../app/', import.meta.url)
const keysFile = new URL('../build/textKeys.d.ts', import.meta.url)
const languages = ['en', 'fr', 'es']

/** { en: { key: text }, fr: ..., es: ... }; throws when a key stands twice or lacks a language. */
export function gatherTexts() {
  const all = Object.fromEntries(languages.map((language) => [language, {}]))
  const faults = []
  const owner = {}
  for (const room of readdirSync(app)) {
    const file = new URL(`${room}/texts.json`, app)
    if (!existsSync(file)) continue
    for (const [key, texts] of Object.entries(JSON.parse(readFileSync(file, 'utf8')))) {
      if (owner[key]) faults.push(`${key} stands in ${owner[key]} and in ${room}`)
      owner[key] = room
      for (const language of languages) {
        if (typeof texts[language] !== 'string') faults.push(`${key} of ${room} has no text in "${language}"`)
        all[language][key] = texts[language]
      }
    }
  }
  if (faults.length) throw new Error(`Texts:\n${faults.join('\n')}`)
  return all
}

export function writeKeys(texts = gatherTexts()) {
  mkdirSync(new URL('.', keysFile), { recursive: true })
  const type = `export type TextKey =\n${Object.keys(texts.en).sort().map((key) => `  | '${key}'`).join('\n')}\n`
  if (!existsSync(keysFile) || readFileSync(keysFile, 'utf8') !== type) writeFileSync(keysFile, type)
}

/** Serves the language files in development and puts them beside the built application. */
export function texts() {
  return {
    name: 'texts',
    buildStart() { writeKeys() },
    // The page asks for its texts by their full name before any script has arrived.
    transformIndexHtml: (page) => page.replaceAll('%VERSION%', version),
    configureServer(server) {
      server.middlewares.use((request, response, next) => {
        const language = /^\/translations\/(\w\w)\.[\d.]*json/.exec(request.url)?.[1]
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
    generateBundle() {
      for (const [language, source] of Object.entries(gatherTexts())) {
        this.emitFile({ type: 'asset', fileName: `translations/${language}.${version}.json`, source: JSON.stringify(source) })
      }
    },
  }
}

/** node tools/texts.js take client CLIENT CLIENTS QV.ABOUT: brings groups or single keys from a folder of given texts into a room,
 *  in order and without those that a room holds already. */
function take(room, wanted) {
  const given = new URL('../../shared/texts/', import.meta.url)
  const held = gatherTexts().en
  const file = new URL(`${room}/texts.json`, app)
  const texts = existsSync(file) ? JSON.parse(readFileSync(file, 'utf8')) : {}
  for (const name of wanted) {
    const group = JSON.parse(readFileSync(new URL(`${name.split('.')[0]}.json`, given), 'utf8'))
    for (const [key, text] of Object.entries(group)) {
      if (!(key in held) && (key === name || !name.includes('.'))) texts[key] = { ...text, fr: text.fr.replaceAll("'", '’') }
    }
  }
  const line = (key) => `  ${JSON.stringify(key)}: { ${languages.map((name) => `"${name}": ${JSON.stringify(texts[key][name])}`).join(', ')} }`
  mkdirSync(new URL('.', file), { recursive: true })
  writeFileSync(file, `{\n${Object.keys(texts).sort().map(line).join(',\n')}\n}\n`)
}

if (process.argv[1]?.endsWith('texts.js')) {
  const [task, room, ...wanted] = process.argv.slice(2)
  if (task === 'take') take(room, wanted)
  writeKeys()
}
