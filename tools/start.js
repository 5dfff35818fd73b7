// npm start: installs and builds what is missing, then serves application and API on one port.
import { existsSync } from 'node:fs'
import { build } from './build.js'
import { bringBackOldModules, install } from './install.js'

// Many systems still come with an older version, which would fail below without saying why.
const [major, minor] = process.versions.node.split('.').map(Number)
if (major < 20 || (major === 20 && minor < 19)) {
  console.error(`Bildora needs Node 20.19 or newer. This is Node ${process.versions.node}.`)
  process.exit(1)
}

process.chdir(`${import.meta.dirname}/..`)
try {
  install()
  build()
} catch (failure) {
  // For example without a network, or when memory or disk space run out.
  if (!existsSync('build/stamp')) throw failure
  bringBackOldModules()
  console.error(`The new version could not be made ready, so the one before goes on. ${failure.message}`)
}
await import('../build/server/main.js')
