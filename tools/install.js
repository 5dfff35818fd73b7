// Installs node_modules when it doesn't match package-lock.json.
import { execSync } from 'node:child_process'
import { copyFileSync, existsSync, mkdirSync, readFileSync, renameSync, rmSync, writeFileSync } from 'node:fs'

const place = 'build/install'
const [modules, others] = ['node_modules', `${place}/node_modules`]

/** Installs new modules beside the old ones, then swaps them. The old ones are kept until a build no longer needs them. */
export function install() {
  const wanted = readFileSync('package-lock.json', 'utf8')
  const isIn = (folder) => existsSync(`${folder}/.installed`) && readFileSync(`${folder}/.installed`, 'utf8') === wanted
  if (isIn(modules)) return
  if (!isIn(others)) {
    console.log(existsSync(`${modules}/.installed`) ? 'Installing what has changed...' : 'Installing. The first start takes longest...')
    forgetOldModules()
    mkdirSync(place, { recursive: true })
    for (const file of ['package.json', 'package-lock.json']) copyFileSync(file, `${place}/${file}`)
    try {
      execSync('npm ci --no-audit --no-fund --loglevel=error', { stdio: 'inherit', cwd: place })
      writeFileSync(`${others}/.installed`, wanted)
    } catch (failure) {
      // An incomplete installation could fill the disk of the running program.
      forgetOldModules()
      throw failure
    }
  }
  changePlaces()
}

function changePlaces() {
  const aside = `${place}/aside`
  if (existsSync(modules)) renameSync(modules, aside)
  renameSync(others, modules)
  if (existsSync(aside)) renameSync(aside, others)
}

/** Restores the modules of the old build, after a new one has failed. */
export function bringBackOldModules() {
  if (existsSync(others)) changePlaces()
}

export const forgetOldModules = () => rmSync(place, { recursive: true, force: true })
