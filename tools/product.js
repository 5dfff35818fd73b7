// Starts the built product in its own process, as npm start does, on a free port with an empty data folder.
import { spawn } from 'node:child_process'
import { mkdtempSync, rmSync } from 'node:fs'
import { tmpdir } from 'node:os'
import { join } from 'node:path'

/** Resolves with the address, the data folder and `stop`. The folder is deleted when the server ends. */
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
