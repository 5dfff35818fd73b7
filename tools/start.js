// npm start: installs and builds what is missing, then serves application and API on one port.
import { pathToFileURL } from 'node:url'
import { build } from './build.js'
import { install } from './install.js'

process.chdir(new URL('..', import.meta.url).pathname)
install()
await build()
await import(pathToFileURL('build/server/main.js').href)
