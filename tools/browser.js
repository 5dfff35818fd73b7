// Finds the browser for the tests, or brings one.
import { execSync } from 'node:child_process'
import { existsSync } from 'node:fs'
import { delimiter, join } from 'node:path'
import { chromium } from 'playwright'

const names = ['chromium', 'chromium-browser', 'google-chrome-stable', 'google-chrome', 'chrome']
const usual = [
  '/Applications/Google Chrome.app/Contents/MacOS/Google Chrome',
  '/Applications/Chromium.app/Contents/MacOS/Chromium',
  'C:\\Program Files\\Google\\Chrome\\Application\\chrome.exe',
]

function found() {
  const places = (process.env.PATH ?? '').split(delimiter).flatMap((folder) => names.map((name) => join(folder, name)))
  return [process.env.CHROMIUM, ...places, ...usual, chromium.executablePath()].find((file) => file && existsSync(file))
}

export function findBrowser() {
  const here = found()
  if (here) return here
  console.log('Installing a browser for the tests...')
  const isDebianRoot = existsSync('/etc/debian_version') && process.getuid?.() === 0
  execSync(isDebianRoot ? 'apt-get update -qq && apt-get install -y -qq chromium' : 'npx playwright install chromium', { stdio: ['ignore', 'ignore', 'inherit'] })
  return found()
}
