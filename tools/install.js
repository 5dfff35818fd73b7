// Brings node_modules to what package-lock.json says, when it is not.
import { execSync } from 'node:child_process'
import { copyFileSync, existsSync, mkdirSync, readFileSync, renameSync, rmSync, writeFileSync } from 'node:fs'

const place = 'build/install'
const [modules, others] = ['node_modules', `${place}/node_modules`]

/** The old modules change places with the new ones, and wait there until a program is built that no longer needs them. */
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
      // Half of them could fill the disk of the program that goes on.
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

/** For the old program, when no new one could be built. */
export function bringBackOldModules() {
  if (existsSync(others)) changePlaces()
}

export const forgetOldModules = () => rmSync(place, { recursive: true, force: true })
