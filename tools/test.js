// npm test: types, style and unit tests; then the built product in a real browser.
import { spawn } from 'node:child_process'
import { mkdtempSync, rmSync } from 'node:fs'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import { install } from './install.js'

process.chdir(new URL('..', import.meta.url).pathname)
process.env.BILDORA_CONTROLS = '1'
install()

function run(name, args, env = {}) {
  console.log(`\n> ${name}`)
  return new Promise((resolve, reject) => {
    const child = spawn(process.execPath, args, { stdio: 'inherit', env: { ...process.env, ...env } })
    child.on('exit', (code) => (code === 0 ? resolve() : reject(new Error(`${name} failed`))))
  })
}

/** Starts the product as npm start does, on a free port with an empty folder. */
function start(data) {
  return new Promise((resolve, reject) => {
    const child = spawn(process.execPath, ['tools/start.js'], { stdio: ['ignore', 'pipe', 'inherit'], env: { ...process.env, PORT: '0', BILDORA_DATA: data } })
    child.stdout.on('data', (text) => {
      process.stdout.write(text)
      const url = /http:\S+/.exec(text)?.[0]
      if (url) resolve({ url, stop: () => child.kill() })
    })
    child.on('exit', () => reject(new Error('The server did not start')))
  })
}

const data = mkdtempSync(join(tmpdir(), 'bildora-'))
let server
try {
  await run('Texts', ['tools/texts.js'])
  await run('Types', ['node_modules/vue-tsc/bin/vue-tsc.js', '--noEmit'])
  await run('Style', ['node_modules/eslint/bin/eslint.js', '.', '--max-warnings=0'])
  await run('Unit tests', ['node_modules/vitest/vitest.mjs', 'run'])
  const { build } = await import('./build.js')
  const { findBrowser } = await import('./browser.js')
  await build()
  server = await start(data)
  await run('Browser tests', ['node_modules/vitest/vitest.mjs', 'run', '--config', 'e2e/vitest.config.ts'], {
    BILDORA_URL: server.url, BILDORA_DATA: data, CHROMIUM: findBrowser(),
  })
} catch (failure) {
  console.error(`\n${failure.message}`)
  process.exitCode = 1
} finally {
  server?.stop()
  rmSync(data, { recursive: true, force: true })
}
