// npm test: types, style and unit tests; then the built product in a real browser.
import { spawn } from 'node:child_process'
import { build } from './build.js'
import { install } from './install.js'
import { startProduct } from './product.js'

process.chdir(`${import.meta.dirname}/..`)
process.env.BILDORA_CONTROLS = '1'
process.env.VITE_SUPPORT_EMAIL = 'support@bildora.example'
process.env.VITE_ASSISTANT_EMAIL = 'assistant@bildora.example'
process.env.VITE_DEMO_BANK = '1'
// Log files get no colours.
if (!process.stdout.isTTY && !process.env.FORCE_COLOR) process.env.NO_COLOR = '1'
install()
const { findBrowser } = await import('./browser.js')

function run(command, env = {}) {
  console.log(`\n> ${command}`)
  return new Promise((resolve, reject) => {
    spawn(command, { shell: true, stdio: 'inherit', env: { ...process.env, ...env } })
      .on('exit', (code) => (code === 0 ? resolve() : reject(new Error(`Failed: ${command}`))))
  })
}

let product
try {
  await run('npm run check --silent')
  process.env.CHROMIUM = findBrowser()
  await run('npx vitest run --reporter=minimal')
  // Fails when the build fails. `npm start` would go on with the last build.
  build()
  product = await startProduct()
  await run('npx vitest run --reporter=default --silent=passed-only --config e2e/vitest.config.ts', { BILDORA_URL: product.url, BILDORA_DATA: product.data })
} catch (failure) {
  console.error(`\n${failure.message}`)
  process.exitCode = 1
} finally {
  product?.stop()
}
