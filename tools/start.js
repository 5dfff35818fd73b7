// npm start: installs and builds what is missing, then serves application and API on one port.
import { existsSync } from 'node:fs'
import { build } from './build.js'
import { bringBackOldModules, install } from './install.js'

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
