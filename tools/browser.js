// Finds the browser for the tests, or installs one.
import { execSync } from 'node:child_process'
import { existsSync } from 'node:fs'
import { chromium } from 'playwright'
import { installedBrowser } from '../server/core/installedBrowser.js'

/** Returns the browser option that blocks all other servers, such as the one for maps. */
export const withoutOthers = (url) => `--host-resolver-rules=MAP * ~NOTFOUND, EXCLUDE localhost, EXCLUDE 127.0.0.1, EXCLUDE ${new URL(url).hostname}`

const found = () => installedBrowser() ?? [chromium.executablePath()].find(existsSync)

export function findBrowser() {
  const here = found()
  if (here) return here
  console.log('Installing a browser for the tests...')
  const isDebianRoot = existsSync('/etc/debian_version') && process.getuid?.() === 0
  // The output of these commands is shown only if they fail.
  execSync(isDebianRoot ? 'apt-get update -qq && apt-get install -y -qq chromium' : 'npx playwright install chromium', { stdio: ['ignore', 'ignore', 'pipe'] })
  return found()
}
