// npm start: installs and builds what is missing, then serves application and API on one port.
import { build } from './build.js'
import { install } from './install.js'

process.chdir(`${import.meta.dirname}/..`)
install()
await build()
await import('../build/server/main.js')
