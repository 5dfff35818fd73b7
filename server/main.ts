import { createServer } from './createServer'
import { environment } from './core/environment'

// All that it keeps is for its owner alone.
process.umask(0o077)

// Whoever read the log may be gone; that is no reason to stop.
for (const stream of [process.stdout, process.stderr]) stream.on('error', () => {})

try {
  const { url, close } = await createServer({ ...environment(), port: Number(process.env.PORT || 8080), pages: 'build/app' })
  for (const signal of ['SIGINT', 'SIGTERM']) process.once(signal, close)
  console.log(`Bildora is ready at ${url}`)
} catch (failure) {
  console.error(`Bildora could not start: ${(failure as Error).message}`)
  process.exitCode = 1
}
