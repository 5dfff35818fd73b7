import { existsSync } from 'node:fs'
import { resolve } from 'node:path'
import { createServer } from './createServer'
import { environment } from './core/environment'

// All that it keeps is for its owner alone.
process.umask(0o077)

// Whoever read the log may be gone; that is no reason to stop.
for (const stream of [process.stdout, process.stderr]) stream.on('error', () => {})

const settings = environment()
const port = Number(process.env.PORT || 8080)
// Where another one was expected, its disk is not there yet.
if (!existsSync(resolve(settings.data, 'bildora.sqlite'))) console.log(`New folder: ${resolve(settings.data)}`)

try {
  const { url, close } = await createServer({ ...settings, port, pages: 'build/app' })
  // Nobody is there any more for what still waits for its turn.
  for (const signal of ['SIGINT', 'SIGTERM']) process.once(signal, () => close().then(() => process.exit()))
  console.log(`Bildora is ready at ${url}`)
} catch (failure) {
  const { code, message } = failure as NodeJS.ErrnoException
  console.error(`Bildora could not start: ${code === 'EADDRINUSE' ? `Port ${port} is taken: PORT=${port + 1} npm start` : message}`)
  process.exitCode = 1
}
