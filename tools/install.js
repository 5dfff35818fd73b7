// Brings node_modules to what package-lock.json says, when it is not.
import { execSync } from 'node:child_process'
import { existsSync, readFileSync, writeFileSync } from 'node:fs'

export function install() {
  const wanted = readFileSync('package-lock.json', 'utf8')
  const stamp = 'node_modules/.installed'
  if (existsSync(stamp) && readFileSync(stamp, 'utf8') === wanted) return
  console.log(existsSync(stamp) ? 'Installing what has changed...' : 'Installing. The first start takes longest...')
  execSync('npm ci --no-audit --no-fund --loglevel=error', { stdio: 'inherit' })
  writeFileSync(stamp, wanted)
}
