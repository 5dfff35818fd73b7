// Starts the built product in its own process, as npm start does, on a free port.
import { spawn } from 'node:child_process'
import { mkdtempSync, rmSync } from 'node:fs'
import { tmpdir } from 'node:os'
import { join } from 'node:path'

/** Starts the product with this data folder, or else an empty one. The folder is deleted when the server ends, for example by `stop`. */
export function startProduct(data = mkdtempSync(join(tmpdir(), 'bildora-'))) {
  return new Promise((resolve, reject) => {
    const env = { ...process.env, PORT: '0', BILDORA_DATA: data }
    const server = spawn(process.execPath, ['tools/start.js'], { stdio: ['ignore', 'pipe', 'inherit'], env })
    server.stdout.on('data', (text) => {
      const [url] = /http:\S+/.exec(text) ?? []
      if (url) resolve({ url, data, stop: () => server.kill() })
    })
    server.on('exit', () => {
      rmSync(data, { recursive: true, force: true })
      reject(new Error('The server did not start'))
    })
  })
}
