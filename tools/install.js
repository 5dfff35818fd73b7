// Brings node_modules to what package-lock.json says, when it is not.
import { execSync } from 'node:child_process'
import { copyFileSync, existsSync, mkdirSync, readFileSync, renameSync, rmSync, writeFileSync } from 'node:fs'

export function install() {
  const wanted = readFileSync('package-lock.json', 'utf8')
  const stamp = 'node_modules/.installed'
  if (existsSync(stamp) && readFileSync(stamp, 'utf8') === wanted) return
  console.log(existsSync(stamp) ? 'Installing what has changed...' : 'Installing. The first start takes longest...')
  // Beside the old ones, which go on until the new ones are whole: the connection may be lost meanwhile.
  const place = 'build/install'
  rmSync(place, { recursive: true, force: true })
  mkdirSync(place, { recursive: true })
  for (const file of ['package.json', 'package-lock.json']) copyFileSync(file, `${place}/${file}`)
  execSync('npm ci --no-audit --no-fund --loglevel=error', { stdio: 'inherit', cwd: place })
  rmSync('node_modules', { recursive: true, force: true })
  renameSync(`${place}/node_modules`, 'node_modules')
  writeFileSync(stamp, wanted)
}
